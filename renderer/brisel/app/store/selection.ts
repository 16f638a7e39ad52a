/** Where the person is: the screen, and what is open on it. */
import { createStore } from '../../../lib/store'

export type AppRouteName =
  | 'home'
  | 'task'
  | 'projects'
  | 'scheduled'
  | 'schedule-detail'
  | 'artifacts'
  | 'tasks'
  | 'channels'
  | 'customize'
  | 'skills'
  | 'memory'
  | 'compare'
  | 'publish'

export interface Selection {
  readonly route: AppRouteName
  readonly activeTaskId: string | null
  readonly selectedScheduleId: string | null
}

export const selection = createStore<Selection>({
  route: 'home',
  activeTaskId: null,
  selectedScheduleId: null,
})

/**
 * Merges the change into the current selection, so fields left out keep their value: `showTask`
 * leaves `selectedScheduleId` as it was.
 */
export function select(change: Partial<Selection>): void {
  const before = selection.get()
  const next = { ...before, ...change }
  // Compares field by field, because `next` is a new object each time. Showing the task that is
  // already shown sets nothing.
  const changed = Object.entries(next).some(([name, value]) => Reflect.get(before, name) !== value)
  if (changed) selection.set(next)
}

export const showTask = (id: string): void => select({ route: 'task', activeTaskId: id })
