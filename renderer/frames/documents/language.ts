import type { FrameLook } from '../../../shared/document-preview'

type Words = Pick<FrameLook, 'language' | 'notShown'>

let words: Words = { language: 'en', notShown: '' }

/** Figures and names of days are written as in the app's language: 1,5 in German. */
export const shownLanguage = (): string => words.language

export function speakAs(asked: Words): void {
  words = asked
  // It also says which face Chinese characters take.
  document.documentElement.lang = asked.language
}

/** Stands quietly where the file has something that cannot be drawn. */
export function notShown(): HTMLElement {
  const frame = document.createElement('div')
  frame.className = 'not-shown'
  frame.title = words.notShown
  frame.role = 'img'
  frame.ariaLabel = words.notShown
  frame.append(Object.assign(document.createElement('p'), { textContent: words.notShown }))
  return frame
}
