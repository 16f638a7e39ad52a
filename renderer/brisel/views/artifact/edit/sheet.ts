/** One document of the page that a person writes in. Each version of the page is another one, in a frame of its own. */
import { asList, type JsonRecord, textOf } from '../../../../../shared/json'
import { commonEnds } from '../../../../lib/common-ends'
import { movedSelection } from '../../../../lib/merge-text'
import { shortestChanges } from '../../../../lib/shortest-changes'
import {
  blockSlice,
  lettersOf,
  type EditedSource,
} from '../../../lib/artifacts/html-visual-editor-document'
import type { BlockChange } from './block-changes'

export interface Caret {
  readonly elementId: string
  /** Letters before each end of what is selected. */
  readonly selected: readonly [from: number, to: number]
  readonly isComposing: boolean
}

export interface Sheet {
  readonly token: string
  readonly content: string
  /** What it was made from. What was written since lives in the frame alone. */
  readonly built: string
  /** Whether it begins where the person is in the one before. */
  readonly keepsPlace: boolean
  /** What was pressed in it to come to that place. */
  way: string
  frame: HTMLIFrameElement | null
  /** What it shows now. */
  source: EditedSource
  /** Null until it can be written in. */
  blockCount: number | null
  selected: { readonly id: string; readonly label: string } | null
  caret: Caret | null
  changes: readonly BlockChange[]
  /** What the text was when the block was chosen, for whoever thinks better of it. */
  chosen: { readonly id: string; readonly source: EditedSource } | null
}

const UNREAD = { frame: null, blockCount: null, selected: null, caret: null, chosen: null } as const

export const createSheet = (
  given: Pick<Sheet, 'token' | 'content' | 'keepsPlace' | 'source'>,
): Sheet => ({ ...given, ...UNREAD, built: given.source.content, way: '', changes: [] })

/** Its frame is gone, and another one would begin anew. */
export const closeSheet = (sheet: Sheet): void => void Object.assign(sheet, UNREAD)

/** Whether a new frame would show what was written. */
export const isWhole = ({ frame, source, built }: Sheet): boolean =>
  frame !== null || source.content === built

const TO_PAGE = 'brisel-artifact-visual-editor-parent'

export const tellSheet = ({ frame }: Sheet, message: JsonRecord): void =>
  // An inline page has no origin that could be named here.
  frame?.contentWindow?.postMessage({ ...message, source: TO_PAGE }, '*')

const hasKeys = ({ frame }: Sheet): boolean => frame !== null && document.activeElement === frame

/** Whoever only reads goes on with the keys, too. */
export function moveKeys(from: Sheet, to: Sheet): void {
  if (hasKeys(from)) to.frame?.focus({ preventScroll: true })
}

export function caretOf({ elementId, selected, isComposing }: JsonRecord): Caret {
  const [from = 0, to = 0] = asList(selected).map(Number)
  return { elementId: textOf(elementId), selected: [from, to], isComposing: isComposing === true }
}

/** Where somebody is who would write in it with the next key. */
export const caretIn = (sheet: Sheet): Caret | null => (hasKeys(sheet) ? sheet.caret : null)

const lettersIn = (source: EditedSource, id: string): string =>
  lettersOf(blockSlice(source, id) ?? '')

/** What somebody has emptied to write it anew could not be written in any more where the page is built anew. */
export function isAmidWord(sheet: Sheet): boolean {
  const caret = caretIn(sheet)
  if (!caret) return false
  return caret.isComposing || lettersIn(sheet.source, caret.elementId).trim() === ''
}

const textsOf = ({ content, elements }: EditedSource): readonly string[] =>
  elements.map(({ start, end }) => content.slice(start, end))

/** Which of these texts a text has become: the one with most of it, if that is half of it at least. */
function closestTo(text: string, others: readonly string[]): number {
  const letters = text.split('')
  const shares = others.map((other) => {
    const { start, end } = commonEnds(letters, other.split(''), Object.is)
    return start + end
  })
  const most = Math.max(...shares)
  return most * 2 >= letters.length ? shares.indexOf(most) : -1
}

/** The same text in a page that was built anew, also where it reads otherwise now. Null where it is gone. */
export function sameBlock(id: string, old: EditedSource, now: EditedSource): string | null {
  const at = old.elements.findIndex((one) => one.id === id)
  const texts = textsOf(old)
  const changes = shortestChanges(texts, textsOf(now))
  if (at < 0 || !changes) return null
  let moved = at
  for (const { start, end, added } of changes) {
    if (end <= at) moved += added.length - (end - start)
    else if (start <= at && added.length !== end - start) {
      const closest = closestTo(texts[at] ?? '', added)
      if (closest < 0) return null
      moved += start - at + closest
    }
  }
  return now.elements[moved]?.id ?? null
}

/** The place in the next one where somebody goes on who writes in this one. */
export function caretAfter({ source, caret }: Sheet, next: EditedSource): Caret | null {
  const elementId = caret && sameBlock(caret.elementId, source, next)
  if (!elementId) return null
  const [was, is] = [lettersIn(source, caret.elementId), lettersIn(next, elementId)]
  return { elementId, selected: movedSelection(was, is, caret.selected), isComposing: false }
}

/** What somebody typed at the caret, which is behind it then. Null where that is not all they did. */
export function typedText(sheet: Sheet, next: EditedSource): string | null {
  const { caret, source } = sheet
  if (!caret) return null
  const [was, is] = [lettersIn(source, caret.elementId), lettersIn(next, caret.elementId)]
  const [from = 0, to = 0] = caret.selected.toSorted((one, other) => one - other)
  const text = is.slice(from, is.length - was.length + to)
  if (text === '' || was.slice(0, from) + text + was.slice(to) !== is) return null
  sheet.caret = { ...caret, selected: [from + text.length, from + text.length] }
  return text
}
