/*
 * Keeps the list of pins and carries it over to the `pinned` flag of each known task.
 */
import { createStore } from '../../../lib/store'
import { fetchPins, type Pin, type PinList } from '../../api/pins'
import { setTasks, tasks } from '../store/tasks'

export const pins = createStore<readonly Pin[]>([])

/** @returns false when they cannot be had now */
export async function reloadPins(): Promise<boolean> {
  const list = await fetchPins()
  receivePins(list)
  return !list.error
}

export function receivePins({ pins: next, error }: PinList): void {
  // A failed fetch leaves pins and tasks as they were.
  if (error) return
  pins.set(next)
  const ids = new Set(next.map((pin) => pin.item_id))
  // Tasks are replaced only where a flag disagrees; a missing one counts as unpinned.
  const isMarked = tasks.get().every(({ id, pinned = false }) => pinned === ids.has(id))
  if (!isMarked) setTasks(tasks.get().map((task) => ({ ...task, pinned: ids.has(task.id) })))
}
