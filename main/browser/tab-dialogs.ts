import { DIALOG_OPEN } from '../../shared/browser/contract'
import type { BrowserDialog, BrowserDialogAnswer } from '../../shared/ipc-records'
import type { DialogAnswer, PageDialog } from '../../shell/types'

const MAX_QUOTED = 300
const LONGEST_MESSAGE = 4000
const REFUSED: DialogAnswer = { accept: false }

/** The dialogs that a page opens. It stands still under each until the person has answered. */
export class TabDialogs {
  readonly #changed: () => void
  #open: { readonly dialog: BrowserDialog; answer(answer: DialogAnswer): void } | null = null
  #shown = 0
  #areStopped = false
  #isLeft = false
  /** Tells whoever works in the page: it answers nothing until the person has. */
  onOpened: (() => void) | null = null

  constructor(changed: () => void) {
    this.#changed = changed
  }

  get current(): BrowserDialog | null {
    return this.#open?.dialog ?? null
  }

  /** Why nothing can be done in the page, in words for the agent. Null without a dialog. */
  get hindrance(): string | null {
    if (!this.#open) return null
    const said = this.#open.dialog.message.replaceAll(/\s+/g, ' ').trim()
    return DIALOG_OPEN + JSON.stringify(said.slice(0, MAX_QUOTED))
  }

  ask(asked: PageDialog, host: string): Promise<DialogAnswer> {
    // Nobody is kept from leaving by a page that may ask nothing.
    if (this.#areStopped || this.#isLeft)
      return Promise.resolve({ accept: asked.kind === 'beforeunload' })
    const message = asked.message.slice(0, LONGEST_MESSAGE)
    const dialog = { ...asked, message, host, canStop: this.#shown > 0 }
    this.#shown += 1
    return new Promise((resolve) => {
      this.#open?.answer(REFUSED)
      this.#open = { dialog, answer: resolve }
      this.#changed()
      this.onOpened?.()
    })
  }

  answer({ accept, text, stop = false }: BrowserDialogAnswer): void {
    const open = this.#open
    if (!open) return
    this.#open = null
    this.#areStopped = stop && open.dialog.canStop
    open.answer({ accept, text })
    this.#changed()
  }

  /** The person leaves the page under its dialog. */
  dismiss(): void {
    if (!this.#open) return
    this.#isLeft = true
    this.#open.answer(REFUSED)
    this.#open = null
  }

  /** Whatever is there now may ask. */
  goOn(): void {
    this.#isLeft = false
  }

  /** Another page has come. */
  reset(): void {
    this.#open?.answer(REFUSED)
    this.#open = null
    this.#shown = 0
    this.#areStopped = false
    this.#isLeft = false
  }
}
