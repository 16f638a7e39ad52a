/**
 * What the person sent and the server is not known to have, by task. Each message keeps its id until it has
 * arrived, and is in one state at a time.
 */
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { createStore } from '../../../lib/store'
import type { MessageAttachment, MessageState, QueuedMessage } from '../../lib/turn/types'
import { currentIdOf, type TaskWork } from './work'

export interface OutgoingMessage extends QueuedMessage {
  readonly taskId: string
}
export const outgoing = createStore<readonly OutgoingMessage[]>([])

export function outgoingOf(taskId: string): readonly OutgoingMessage[] {
  const id = currentIdOf(taskId)
  return outgoing.get().filter((message) => message.taskId === id)
}

type Extras = Partial<Pick<QueuedMessage, 'id' | 'disabledConnections' | 'docContext' | 'output'>>

/** A message as the person wrote it. Without an id it is a new one. */
export const makeMessage = (
  text: string,
  attachments: readonly MessageAttachment[] = [],
  { id, disabledConnections = [], docContext, output }: Extras = {},
): QueuedMessage => ({
  id: id || makeMessageKey(),
  state: 'waiting',
  text,
  attachments,
  disabledConnections,
  ...(docContext && { docContext }),
  ...(output !== undefined && { output }),
})

const OUT_OF_QUEUE: readonly MessageState[] = ['sent', 'taken', 'answer']
/** Whether it shows as waiting. */
export const isQueued = ({ state }: QueuedMessage): boolean => !OUT_OF_QUEUE.includes(state)
export const queueOf = (taskId: string): readonly QueuedMessage[] =>
  outgoingOf(taskId).filter(isQueued)

/** The turn that has it, or is asked to take it, tells what becomes of it. */
const WITH_TURN: readonly MessageState[] = ['addonOffer', 'addonPending', 'taken', 'answer']
/** Nobody knows whether it has arrived. */
export const isInDoubt = ({ sentAt, state }: QueuedMessage): boolean =>
  sentAt !== undefined && !WITH_TURN.includes(state)

/** It leaves for the server, which may have it from now on. */
export const leaving = <State extends MessageState>(state: State) => ({
  state,
  sentAt: Date.now(),
})

/** A message that is there already keeps its place. */
export function enqueueMessage(taskId: string, message: QueuedMessage): void {
  const all = outgoing.get()
  const at = all.findIndex(({ id }) => id === message.id)
  const next = { sentAt: all[at]?.sentAt, ...message, taskId: currentIdOf(taskId) }
  outgoing.set(at === -1 ? [...all, next] : all.with(at, next))
}

export function updateQueueItem(id: string, patch: Partial<QueuedMessage>): void {
  const all = outgoing.get()
  const at = all.findIndex((message) => message.id === id)
  const message = all[at]
  if (message) outgoing.set(all.with(at, { ...message, ...patch }))
}

function drop(isGone: (message: OutgoingMessage) => boolean): void {
  const all = outgoing.get()
  const left = all.filter((message) => !isGone(message))
  if (left.length < all.length) outgoing.set(left)
}

export const removeFromQueue = (id: string): void => drop((message) => message.id === id)

/** These have arrived, whatever became of them here. */
export const letGoOf = (ids: ReadonlySet<string>): void => drop(({ id }) => ids.has(id))

/** The task is gone. */
export const clearQueue = (taskId: string): void =>
  drop((message) => message.taskId === currentIdOf(taskId))

export const firstRunnable = (taskId: string): QueuedMessage | undefined =>
  queueOf(taskId).find(({ state }) => state !== 'unconfirmed')

/** The task has got another id. */
export const moveQueue = (from: string, to: string): void =>
  outgoing.set(
    outgoing
      .get()
      .map((message) => (message.taskId === from ? { ...message, taskId: to } : message)),
  )

/** Whether the server gets a message. It tells so itself; else the turn has ended without it. */
export function reachesServer(work: TaskWork, id: string): Promise<boolean> {
  const hasArrived = () =>
    !outgoingOf(work.id).some((message) => message.id === id && message.state !== 'taken')
  return new Promise((resolve) => {
    const end = () => {
      endWatch()
      work.waiters.delete(end)
      resolve(hasArrived())
    }
    const endWatch = outgoing.subscribe(() => {
      if (hasArrived()) end()
    })
    work.waiters.add(end)
    if (hasArrived()) end()
  })
}
