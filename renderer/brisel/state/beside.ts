/** What stands open beside the screen. One thing at a time, and gone when the person goes elsewhere. */
import { createStore } from '../../lib/store'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { selection } from './store/selection'
import { workOf } from './store/work'

export type Beside = {
  readonly kind: 'document'
  readonly artifact: ArtifactRecord
  /** Another number each time that the person opens it. None where the agent does, which writes it. */
  readonly opening?: number
}

export const beside = createStore<Beside | null>(null)

export const openBeside = (what: Beside): void => beside.set(what)
export const closeBeside = (): void => beside.set(null)

/** A new task gets another id in the middle of its first turn, and stays the same place. */
function place(): unknown {
  const { route, activeTaskId, selectedScheduleId } = selection.get()
  if (route === 'task' && activeTaskId) return workOf(activeTaskId)
  return `${route} ${selectedScheduleId}`
}

/** Closes what is open when the person goes to another screen, task or project. */
export function watchPlace(): () => void {
  let before = place()
  return selection.subscribe(() => {
    const now = place()
    if (now !== before) closeBeside()
    before = now
  })
}
