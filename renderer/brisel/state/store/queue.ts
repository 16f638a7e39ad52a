/**
 * What the person sent and the server is not known to have, by task. Each message keeps its id until it has
 * arrived, and is in one state at a time.
 */
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { createStore } from '../../../lib/store'
import type { MessageAttachment, MessageState, QueuedMessage } from '../../lib/turn/types'
import { currentIdOf, type TaskWork } from './work'

type Queues = ReadonlyMap<string, readonly QueuedMessage[]>

export const outgoing = createStore<Queues>(new Map())

const NONE: readonly QueuedMessage[] = []
export const outgoingOf = (taskId: string): readonly QueuedMessage[] =>
  outgoing.get().get(currentIdOf(taskId)) ?? NONE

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

/** Whoever queued a message may want to know what became of it. */
export interface QueueWatcher {
  readonly run: () => void
  /** It left the queue without being sent. */
  readonly drop: () => void
}
const watchers = new Map<string, QueueWatcher>()

export function watchQueued(itemId: string, watcher: QueueWatcher): () => void {
  watchers.set(itemId, watcher)
  return () => watchers.delete(itemId)
}

function setQueues(change: (queues: Map<string, readonly QueuedMessage[]>) => void): void {
  const next = new Map(outgoing.get())
  change(next)
  for (const [taskId, items] of next) if (items.length === 0) next.delete(taskId)
  outgoing.set(next)
  const left = [...next.values()].flat()
  for (const [id, { run, drop }] of watchers) {
    const item = left.find((one) => one.id === id)
    if (item && isQueued(item)) continue
    watchers.delete(id)
    if (item) run()
    else drop()
  }
}

const setQueue = (taskId: string, items: readonly QueuedMessage[]): void =>
  setQueues((queues) => queues.set(currentIdOf(taskId), items))

/** The server may have it, or not: only the person can say whether to send it again. */
export const unconfirmed = () =>
  ({ state: 'unconfirmed', queuedReason: null, sentAt: Date.now() }) as const

/** Nobody knows whether it has arrived. */
export const isInDoubt = ({ sentAt, state }: QueuedMessage): boolean =>
  sentAt !== undefined && state !== 'taken' && state !== 'answer'

/** It has left for the server, which has not told yet that it has it. */
export const onItsWay = () => ({ state: 'sent', sentAt: Date.now() }) as const

/** A message that is there already keeps its place. */
export function enqueueMessage(taskId: string, message: QueuedMessage): void {
  const items = outgoingOf(taskId)
  const at = items.findIndex(({ id }) => id === message.id)
  const place = at === -1 ? items.length : at
  setQueue(taskId, items.toSpliced(place, 1, { sentAt: items[at]?.sentAt, ...message }))
}

/** @param patch null removes the message */
export function updateQueueItem(
  taskId: string,
  itemId: string,
  patch: Partial<QueuedMessage> | null,
): void {
  const items = outgoingOf(taskId)
  if (!items.some(({ id }) => id === itemId)) return
  setQueue(
    taskId,
    items.flatMap((item) => (item.id !== itemId ? [item] : patch ? [{ ...item, ...patch }] : [])),
  )
}

export const removeFromQueue = (taskId: string, itemId: string): void =>
  updateQueueItem(taskId, itemId, null)

export const clearQueue = (taskId: string): void => setQueue(taskId, [])

function drop(taskId: string, isGone: (message: QueuedMessage) => boolean): void {
  const items = outgoingOf(taskId)
  const left = items.filter((item) => !isGone(item))
  if (left.length < items.length) setQueue(taskId, left)
}

/** These have arrived, whatever became of them here. */
export function letGoOf(ids: ReadonlySet<string>): void {
  for (const taskId of outgoing.get().keys()) drop(taskId, ({ id }) => ids.has(id))
}

/** The turn that had them has told what became of them. */
export const letGoOfTaken = (taskId: string): void =>
  drop(taskId, ({ state }) => state === 'taken' || state === 'answer')

export const firstRunnable = (taskId: string): QueuedMessage | undefined =>
  queueOf(taskId).find(({ state }) => state !== 'unconfirmed')

export function moveQueue(from: string, to: string): void {
  const items = outgoing.get().get(from)
  if (!items) return
  setQueues((queues) => {
    queues.delete(from)
    queues.set(to, [...(queues.get(to) ?? NONE), ...items])
  })
}

/** Whether the server gets a message. It tells so itself; else the turn has ended without it. */
export function reachesServer(work: TaskWork, id: string): Promise<boolean> {
  const isOnItsWay = () => outgoingOf(work.id).some((one) => one.id === id && one.state !== 'taken')
  return new Promise((resolve) => {
    const look = (hasEnded: boolean) => {
      if (isOnItsWay() && !hasEnded) return
      endWatch()
      work.waiters.delete(waiter)
      resolve(!isOnItsWay())
    }
    const endWatch = outgoing.subscribe(() => look(false))
    const waiter = { resolve: () => look(true) }
    work.waiters.add(waiter)
    look(false)
  })
}
