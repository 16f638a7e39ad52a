/** What can stand beside a screen. The App's table of panes says what each shows, and how long. */
import { endAll } from '../../lib/end-all'
import { createStore, type Readable } from '../../lib/store'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { getDataVaultFormSpec, subscribeDataVaultForms } from './store/data-vault-forms'
import { selection } from './store/selection'
import { shownTask } from './store/shown-conversation'
import { listedTasks } from './store/tasks'
import { workOf } from './store/work'

/**
 * Beside the screen in a column of its own; in a drawer, which comes over the page from its side; or
 * over the screen, whatever else stands beside it.
 */
export type BesidePlace = 'column' | 'drawer' | 'over' | 'away'

/** Where a pane stands now. */
export type PaneState = Readable<BesidePlace>

export interface BesideDocument {
  readonly artifact: ArtifactRecord
  /** Another number each time that the person opens it. None where the agent does, which writes it. */
  readonly opening?: number
}

export const besideDocument = createStore<BesideDocument | null>(null)

export const openDocument = (document: BesideDocument): void => besideDocument.set(document)
export const closeDocument = (): void => besideDocument.set(null)

export const documentPane: PaneState = {
  get: () => (besideDocument.get() ? 'column' : 'away'),
  subscribe: besideDocument.subscribe,
}

/** The task on the screen, if it has a form to fill in. */
export const taskWithForm: Readable<string | null> = {
  get: () => {
    const id = selection.get().route === 'task' ? shownTask()?.id : undefined
    return id !== undefined && getDataVaultFormSpec(id) ? id : null
  },
  subscribe: (changed) =>
    endAll([
      selection.subscribe(changed),
      listedTasks.subscribe(changed),
      subscribeDataVaultForms(changed),
    ]),
}

export const formPane: PaneState = {
  get: () => (taskWithForm.get() === null ? 'away' : 'over'),
  subscribe: taskWithForm.subscribe,
}

/** A new task gets another id in the middle of its first turn, and stays the same place. */
export function shownPlace(): unknown {
  const { route, activeTaskId, selectedScheduleId } = selection.get()
  if (route === 'task' && activeTaskId) return workOf(activeTaskId)
  return `${route} ${selectedScheduleId}`
}

/** Tells when the person goes to another screen, task or project. Gives back how to end it. */
export function onLeave(leave: () => void): () => void {
  let before = shownPlace()
  return selection.subscribe(() => {
    const now = shownPlace()
    if (now !== before) leave()
    before = now
  })
}
