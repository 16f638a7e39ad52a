/** Messages that wait for the running turn to end, by task. */
import { createStore } from '../../../lib/store'
import { randomText } from '../../lib/random-text'
import type { QueuedMessage } from '../../lib/turn/types'
import { currentIdOf } from './work'

type Queues = ReadonlyMap<string, readonly QueuedMessage[]>

export const messageQueue = createStore<Queues>(new Map())

const NONE: readonly QueuedMessage[] = []
export const queueOf = (taskId: string): readonly QueuedMessage[] =>
  messageQueue.get().get(currentIdOf(taskId)) ?? NONE

/** Whoever queued a message may want to know what became of it. */
export interface QueueWatcher {
  readonly run: (taskId: string) => void
  /** It left the queue without being sent. */
  readonly drop: () => void
}
const watchers = new Map<string, QueueWatcher>()

export function watchQueued(itemId: string, watcher: QueueWatcher): () => void {
  watchers.set(itemId, watcher)
  return () => watchers.delete(itemId)
}

function setQueues(change: (queues: Map<string, readonly QueuedMessage[]>) => void): void {
  const next = new Map(messageQueue.get())
  change(next)
  for (const [id, items] of next) if (items.length === 0) next.delete(id)
  messageQueue.set(next)
  const waiting = new Set([...next.values()].flat().map(({ id }) => id))
  for (const [id, { drop }] of watchers) {
    if (!waiting.has(id) && watchers.delete(id)) drop()
  }
}

const setQueue = (taskId: string, items: readonly QueuedMessage[]): void =>
  setQueues((queues) => queues.set(currentIdOf(taskId), items))

export const makeItemId = (): string => `q_${Date.now().toString(36)}_${randomText(4)}`

export function enqueueMessage(taskId: string, message: Omit<QueuedMessage, 'id'>): string {
  const id = makeItemId()
  setQueue(taskId, [...queueOf(taskId), { id, ...message }])
  return id
}

/** @param patch null removes the message */
export function updateQueueItem(
  taskId: string,
  itemId: string,
  patch: Partial<QueuedMessage> | null,
): void {
  const items = queueOf(taskId)
  if (!items.some(({ id }) => id === itemId)) return
  setQueue(
    taskId,
    items.flatMap((item) => (item.id !== itemId ? [item] : patch ? [{ ...item, ...patch }] : [])),
  )
}

export const removeFromQueue = (taskId: string, itemId: string): void =>
  updateQueueItem(taskId, itemId, null)

export const clearQueue = (taskId: string): void => setQueue(taskId, [])

export const firstRunnable = (taskId: string): QueuedMessage | undefined =>
  queueOf(taskId).find(({ paused }) => !paused)

/** Takes a message out in order to send it. */
export function takeFromQueue(taskId: string, item: QueuedMessage): void {
  const watcher = watchers.get(item.id)
  watchers.delete(item.id)
  removeFromQueue(taskId, item.id)
  watcher?.run(currentIdOf(taskId))
}

export const putBackInQueue = (taskId: string, item: QueuedMessage): void =>
  setQueue(taskId, [item, ...queueOf(taskId)])

export function moveQueue(from: string, to: string): void {
  const items = messageQueue.get().get(from)
  if (!items) return
  setQueues((queues) => {
    queues.delete(from)
    queues.set(to, [...(queues.get(to) ?? NONE), ...items])
  })
}
