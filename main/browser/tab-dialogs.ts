import type { BrowserDialog, BrowserDialogAnswer } from '../../shared/ipc-records'
import type { DialogAnswer, PageDialog } from '../../shell/types'

const REFUSED: DialogAnswer = { accept: false }

/** The dialogs that a page opens. It stands still under each until the person has answered. */
export class TabDialogs {
  readonly #changed: () => void
  #open: { readonly dialog: BrowserDialog; answer(answer: DialogAnswer): void } | null = null
  #shown = 0
  #areStopped = false

  constructor(changed: () => void) {
    this.#changed = changed
  }

  get current(): BrowserDialog | null {
    return this.#open?.dialog ?? null
  }

  ask(asked: PageDialog, host: string): Promise<DialogAnswer> {
    if (this.#areStopped) return Promise.resolve(REFUSED)
    const dialog = { ...asked, host, canStop: this.#shown > 0 }
    this.#shown += 1
    return new Promise((resolve) => {
      this.#open?.answer(REFUSED)
      this.#open = { dialog, answer: resolve }
      this.#changed()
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

  /** Another page has come. */
  reset(): void {
    this.#open?.answer(REFUSED)
    this.#open = null
    this.#shown = 0
    this.#areStopped = false
  }
}
