/** Dialogs that open above whatever is shown. Everything may ask for one; the frame draws them. */
import { createElement, type ComponentType, type ReactNode } from 'react'
import { createStore } from '../../lib/store'

/** What is asked before something happens that can't be taken back, or that costs something. */
export interface Question {
  readonly title?: string
  readonly message?: ReactNode
  readonly note?: ReactNode
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  readonly destructive?: boolean
  /** Happens while the dialog waits. When it fails, the dialog says why and stays for another try. */
  readonly act?: () => Promise<unknown>
  /** Says that it was not done, where the reason has no words of its own. */
  readonly failedText?: string
  readonly busyLabel?: string
}

/** Each dialog is told whether it is open, and says when it is done with. */
export interface DialogProps<Answer = void> {
  readonly open: boolean
  readonly onClose: (answer?: Answer) => void
}

interface Shown {
  readonly id: number
  /** False while it leaves the screen. */
  readonly open: boolean
  readonly close: (answer?: unknown) => void
}

type Content =
  | { readonly kind: 'question'; readonly question: Question }
  | { readonly kind: 'dialog'; readonly Part: ComponentType<DialogProps<unknown>> }

export type ShownDialog = Shown & Content

export const shownDialogs = createStore<readonly ShownDialog[]>([])

const LEAVES_WITHIN_MS = 400
let lastId = 0

function show(content: Content): Promise<unknown> {
  return new Promise((settle) => {
    const id = (lastId += 1)
    const close = (answer?: unknown) => {
      shownDialogs.set(
        shownDialogs.get().map((one) => (one.id === id ? { ...one, open: false } : one)),
      )
      setTimeout(
        () => shownDialogs.set(shownDialogs.get().filter((one) => one.id !== id)),
        LEAVES_WITHIN_MS,
      )
      settle(answer)
    }
    shownDialogs.set([...shownDialogs.get(), { ...content, id, open: true, close }])
  })
}

/** Answers whether the person went on. */
export async function confirm(question: Question): Promise<boolean> {
  // A newer question takes the place of one that nobody answered.
  for (const one of shownDialogs.get()) if (one.kind === 'question' && one.open) one.close(false)
  return (await show({ kind: 'question', question })) === true
}

const opening = new Map<string, Promise<unknown>>()

/**
 * Opens a dialog, which loads when it is first needed, and answers what it was closed with.
 * A second press opens no second one.
 * @example openDialog('move-task', async () => (await import('./MoveTask')).MoveTask, { task })
 */
export function openDialog<Own extends object, Answer = void>(
  name: string,
  load: () => Promise<ComponentType<Own & DialogProps<Answer>>>,
  props: Own,
): Promise<Answer | undefined> {
  const before = opening.get(name)
  if (before) return before as Promise<Answer | undefined>
  const done = load()
    .then((Dialog) => {
      // Its type of answer is between the dialog and whoever opened it.
      const Part = (shown: DialogProps<unknown>) =>
        createElement(Dialog, { ...props, ...(shown as DialogProps<Answer>) })
      return show({ kind: 'dialog', Part })
    })
    .finally(() => opening.delete(name))
  opening.set(name, done)
  return done as Promise<Answer | undefined>
}
