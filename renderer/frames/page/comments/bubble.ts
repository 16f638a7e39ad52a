/** The small frames in which comments are written and read in the page. */
import { authorColour } from '../../../../shared/author-colour'
import { initialOf } from './author'
import type { Comment, Said } from './wire'

const REFERENCE = /!\[[^[\]]*\]\(brisel-image:([0-9a-f]{32}\.(?:png|jpg|gif|webp))\)/g
const MOST_IMAGES = 4

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  ...children: readonly (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name)
  if (className) made.className = className
  made.append(...children)
  return made
}

export interface WriterTexts {
  readonly placeholder: string
  readonly send: string
}

export interface Writer {
  readonly view: HTMLElement
  /**
   * What was not taken stays in the field, with the reason below it where one is known. Answers whether
   * this has sent something that was.
   */
  readonly settle: (isTaken: boolean, reason: string) => boolean
}

/** A field that sends with Enter. Pictures can be pasted into it. */
export function writer(
  { placeholder, send }: WriterTexts,
  onSend: (text: string, images: readonly Blob[]) => void,
): Writer {
  const field = element('textarea')
  const images: Blob[] = []
  const strip = element('div', 'images')
  const button = element('button', 'send', '↑')
  Object.assign(field, { rows: 2, placeholder })
  button.title = send
  const post = () => {
    if (field.readOnly || (field.value.trim() === '' && images.length === 0)) return
    field.readOnly = true
    onSend(field.value, images)
  }
  button.addEventListener('click', post)
  field.addEventListener('keydown', (event) => {
    event.stopPropagation()
    // The Enter that accepts a word of an input method belongs to that.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
    event.preventDefault()
    post()
  })
  field.addEventListener('paste', (event) => {
    // Spreadsheets add a picture of the cells that were copied.
    if (event.clipboardData?.getData('text/html').includes('<table')) return
    const pasted = [...(event.clipboardData?.files ?? [])]
      .filter(({ type }) => type.startsWith('image/'))
      .slice(0, MOST_IMAGES - images.length)
    if (pasted.length === 0 || field.readOnly) return
    event.preventDefault()
    images.push(...pasted)
    strip.append(...pasted.map(picture))
  })
  const refusal = element('div', 'refusal')
  refusal.role = 'alert'
  const view = element('div', 'writer', strip, field, button, refusal)
  return {
    view,
    settle(isTaken, reason) {
      const isMeant = field.readOnly
      field.readOnly = false
      if (isMeant) refusal.textContent = isTaken ? '' : reason
      view.classList.toggle('is-refused', isMeant && !isTaken)
      if (!isMeant || !isTaken) return false
      field.value = ''
      strip.replaceChildren()
      images.length = 0
      return true
    },
  }
}

function picture(blob: Blob): HTMLElement {
  const image = element('img')
  image.src = URL.createObjectURL(blob)
  image.addEventListener('load', () => URL.revokeObjectURL(image.src))
  return image
}

/** Pictures by their names, as far as they have arrived. */
export type Images = ReadonlyMap<string, Blob>

function saidBy({ author, text }: Said, images: Images): HTMLElement {
  const face = element('span', 'face', initialOf(author))
  face.style.background = authorColour(author)
  const name = element('b', '', author.split('@')[0] || author)
  const shown = [...text.matchAll(REFERENCE)].flatMap(([, id = '']) => images.get(id) ?? [])
  const words = text.replaceAll(REFERENCE, '').trim()
  return element('div', 'said', element('div', 'by', face, name), words, ...shown.map(picture))
}

export const thread = (comment: Comment, images: Images): HTMLElement =>
  element('div', 'thread', ...[comment, ...comment.replies].map((said) => saidBy(said, images)))
