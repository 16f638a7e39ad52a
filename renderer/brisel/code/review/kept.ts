/** What a person has begun about the work of a task. Closing a panel, or looking elsewhere, loses none of it. */
import { useCallback, useSyncExternalStore } from 'react'
import {
  getComposerDraft,
  setComposerDraft,
  subscribeComposerDrafts,
} from '../../../lib/drafts/composer-drafts'
import { createStore, useSelected } from '../../../lib/store'

/** A value for each task, for as long as the window lives. */
export function createKept<Value>(initial: Value) {
  const store = createStore<Readonly<Record<string, Value>>>({})
  const keep = (taskId: string, value: Value): void =>
    store.set({ ...store.get(), [taskId]: value })
  const useKept = (taskId: string): readonly [Value, (value: Value) => void] => {
    const value = useSelected(store, (values) => values[taskId] ?? initial)
    return [value, (next) => keep(taskId, next)]
  }
  return { keep, useKept }
}

const keyOf = (taskId: string, field: string): string => `code:${taskId}:review:${field}`

export const keepText = (taskId: string, field: string, text: string): void =>
  setComposerDraft(keyOf(taskId, field), text)

export const keptText = (taskId: string, field: string): string =>
  getComposerDraft(keyOf(taskId, field))

/** Written text outlives the App, too. */
export function useKeptText(
  taskId: string,
  field: string,
): readonly [string, (text: string) => void] {
  const text = useSyncExternalStore(subscribeComposerDrafts, () => keptText(taskId, field))
  const change = useCallback((next: string) => keepText(taskId, field, next), [taskId, field])
  return [text, change]
}
