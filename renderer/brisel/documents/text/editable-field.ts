import { escapeHtml } from '../../../../shared/text/escape-html'
import { rewriteInline } from '../../../../shared/documents/inline/write'
import { mergeText, movedSelection } from '../../../lib/merge-text'
import type { CaretPlace } from '../editing/edit-result'
import { caretInfo, placeCaret, readableText } from './caret'
import { renderInline } from './inline'
import { plainTextOf, serializeInline } from './serialize'

/** After so long without a key, what was typed becomes a change of the document. */
const IDLE_MS = 450
/** Where there is no pause, the next word after so long begins another one: an undo takes back one change. */
const LONGEST_CHANGE_MS = 2000

export interface FieldLinks {
  /** False rejects the text. */
  readonly commit: (text: string) => boolean | void
  readonly dirtyChanged: (isDirty: boolean) => void
  /** What stands in the field and is no change yet; null once it is, or was dropped. */
  readonly typing?: (text: string | null) => void
}

export const htmlOf = (text: string, plain: boolean): string =>
  plain ? escapeHtml(text).replaceAll('\n', '<br>') : renderInline(text)

/**
 * The text of one editable element. What is typed stands in the element alone until a pause, the end
 * of the work in it, or its own end.
 */
export class EditableField {
  el: HTMLElement | null = null
  private links: FieldLinks = { commit: () => false, dirtyChanged: () => undefined }
  private isDirty = false
  private isRejected = false
  private isComposing = false
  private timer: ReturnType<typeof setTimeout> | undefined
  private changedSince = 0

  constructor(
    /** The text that was handed over last, or came from outside. */
    private committed: string,
    private readonly plain: boolean,
  ) {}

  connect(element: HTMLElement | null, links: FieldLinks): void {
    this.el = element
    this.links = links
  }

  readonly read = (): string => {
    if (!this.el) return this.committed
    return this.plain ? plainTextOf(this.el) : serializeInline(this.el)
  }

  /** Makes a change of what was typed. */
  readonly flush = (): void => {
    clearTimeout(this.timer)
    if (!this.isDirty) return
    const text = this.read()
    this.setDirty(false)
    if (text === this.committed) return
    this.isRejected = this.links.commit(text) === false
    if (!this.isRejected) this.committed = text
  }

  /** Shows a text as the one that was handed over last. */
  readonly set = (text: string): void => {
    this.discard()
    this.committed = text
    this.render(text)
  }

  readonly discard = (): void => {
    clearTimeout(this.timer)
    this.isRejected = false
    this.setDirty(false)
  }

  readonly focus = (where: CaretPlace | 'all' = 'end'): void => {
    if (this.el) placeCaret(this.el, where)
  }

  noteInput(isWordDone = false): void {
    if (!this.isDirty) this.changedSince = Date.now()
    this.setDirty(true)
    this.showEmptiness()
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.endPause(), IDLE_MS)
    const { typing } = this.links
    if (typing) typing(this.read())
    if (isWordDone) this.endWord()
  }

  readonly beginComposing = (): void => {
    this.isComposing = true
  }

  /** Takes the text that the document has, which had to wait, before it may get a new one from here. */
  endComposing(value: string): void {
    this.isComposing = false
    this.takeValue(value)
    this.endWord()
  }

  private endWord(): void {
    if (Date.now() - this.changedSince > LONGEST_CHANGE_MS) this.flush()
  }

  leave(): void {
    this.isComposing = false
    this.flush()
    if (!this.isRejected) return
    this.isRejected = false
    this.render(this.committed)
  }

  /**
   * Takes the text that the document has now. What another hand changed meanwhile goes in between
   * what is being typed; only while an input method composes, both have to wait.
   */
  takeValue(value: string): void {
    // A space at the end is the beginning of the next word, also where the server drops it.
    const isSame =
      value.trimEnd() === this.committed.trimEnd() && document.activeElement === this.el
    if (value === this.committed || isSame || this.isComposing) return
    if (!this.isDirty) {
      this.committed = value
      this.render(value)
      return
    }
    const typed = this.read()
    const [before, theirs] = [this.committed, value].map(this.plain ? String : rewriteInline)
    const merged = mergeText(before ?? '', theirs ?? '', typed)
    this.committed = value
    if (merged !== typed) this.render(merged)
  }

  /** Half a word of an input method is no text yet. */
  private endPause(): void {
    if (this.isComposing) this.timer = setTimeout(() => this.endPause(), IDLE_MS)
    else this.flush()
  }

  private setDirty(isDirty: boolean): void {
    if (isDirty === this.isDirty) return
    this.isDirty = isDirty
    const { dirtyChanged, typing } = this.links
    dirtyChanged(isDirty)
    if (!isDirty) typing?.(null)
  }

  private render(text: string): void {
    const { el } = this
    if (!el) return
    const before = readableText(el)
    const { has, start = 0, end = 0 } = caretInfo(el)
    const isHere = has && document.activeElement === el
    el.innerHTML = htmlOf(text, this.plain)
    this.showEmptiness()
    if (!isHere) return
    placeCaret(el, ...movedSelection(before, readableText(el), [start, end]))
  }

  /** The stylesheet shows the placeholder in an empty field. */
  private showEmptiness(): void {
    const { el } = this
    if (!el) return
    const hasContent =
      el.textContent !== '' || el.querySelector('[data-chip], img, br + *') !== null
    el.dataset['empty'] = String(!hasContent)
  }
}
