import { createStore } from '../../../lib/store'
import { randomText } from '../../lib/random-text'
import type { MessageAttachment } from '../../lib/turn/types'
import type { SentPrompt, TaskWork } from './work'

/** What the person sent and the server has not told that it has, in all tasks. */
export const sentPrompts = createStore<readonly SentPrompt[]>([])

/** Another try takes the place of the one before. */
function hold(prompt: Omit<SentPrompt, 'id' | 'sentAt'>): SentPrompt {
  forgetPrompts(prompt.work, prompt.text)
  const held = { ...prompt, id: randomText(8), sentAt: Date.now() }
  sentPrompts.set([...sentPrompts.get(), held])
  return held
}

export function holdPrompt(
  work: TaskWork,
  text: string,
  attachments: readonly MessageAttachment[],
): void {
  work.unconfirmedPrompt = hold({ work, text, attachments })
}

/** A running turn has taken the message. It is safe when the turn is. */
export const holdTaken = (work: TaskWork, text: string): void =>
  void hold({ work, text, attachments: [], isTaken: true })

export const letGoOfTaken = (work: TaskWork): void =>
  letGo((prompt) => prompt.work === work && prompt.isTaken === true)

/** The server has it, or it is somewhere else where it is safe. */
export function letGoOfPrompt(work: TaskWork): void {
  const { unconfirmedPrompt: gone } = work
  if (!gone) return
  work.unconfirmedPrompt = null
  letGo((prompt) => prompt === gone)
}

/** @param text without it, all that was sent to the task */
export const forgetPrompts = (work: TaskWork, text?: string): void =>
  letGo((prompt) => prompt.work === work && (text === undefined || prompt.text === text))

/** Whether the server gets the message. It tells so itself; else the turn has ended without it. */
export function reachesServer(work: TaskWork, text: string): Promise<boolean> {
  const isOnItsWay = () =>
    sentPrompts
      .get()
      .some((prompt) => prompt.work === work && prompt.text === text && !prompt.isTaken)
  return new Promise((resolve) => {
    const look = (hasEnded: boolean) => {
      if (isOnItsWay() && !hasEnded) return
      endWatch()
      work.waiters.delete(waiter)
      resolve(!isOnItsWay())
    }
    const endWatch = sentPrompts.subscribe(() => look(false))
    const waiter = { resolve: () => look(true) }
    work.waiters.add(waiter)
    look(false)
  })
}

function letGo(isGone: (prompt: SentPrompt) => boolean): void {
  const left = sentPrompts.get().filter((prompt) => !isGone(prompt))
  if (left.length < sentPrompts.get().length) sentPrompts.set(left)
}
