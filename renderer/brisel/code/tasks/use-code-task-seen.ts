/*
 * Keeps, for each task that was looked at, the latest updated_at seen, and judges unseen
 * completions by it. The record is loaded once, then saved and put in the store together.
 */
import { useEffect, useState } from 'react'
import { createStore, useStore } from '../../../lib/store'
import { useWindowVisible } from '../../../lib/page/window-visibility'
import {
  isUnseenCompletion,
  laterTime,
  loadCodeTaskSeen,
  saveCodeTaskSeen,
} from '../../lib/code-tasks/list'
import type { CodeTask } from '../../lib/code-tasks/status'

/** Tells which tasks have ended without the person having looked. What shows in a visible window is seen. */
export function useCodeTaskSeen(
  tasks: readonly CodeTask[],
  selectedId: string | null,
): (task: CodeTask) => boolean {
  const [store] = useState(() => createStore(loadCodeTaskSeen()))
  const state = useStore(store)
  const isVisible = useWindowVisible()
  const updatedAt = tasks.find(({ id }) => id === selectedId)?.updated_at
  useEffect(() => {
    // Nothing counts as seen in a hidden window, so the selected task is marked once the window
    // shows again.
    if (!isVisible || !selectedId || !updatedAt) return
    const known = state.seen[selectedId]
    // A time already on record is never replaced by an earlier one.
    const latest = known === undefined ? updatedAt : laterTime(known, updatedAt)
    // The effect depends on state, which it changes itself; this ends the cycle on the next run.
    if (latest === known) return
    const next = { ...state, seen: { ...state.seen, [selectedId]: latest } }
    saveCodeTaskSeen(next)
    store.set(next)
  }, [store, state, isVisible, selectedId, updatedAt])
  return (task) => isUnseenCompletion(task, state, selectedId)
}
