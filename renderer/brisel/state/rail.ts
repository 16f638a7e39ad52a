/** The rail at the side of a task or a project: what belongs to it. */
import { useSyncExternalStore } from 'react'
import { endAll } from '../../lib/end-all'
import { onEvent } from '../../lib/page/on-event'
import { createStore, useStore } from '../../lib/store'
import type { ProjectRecord } from '../lib/projects'
import type { TaskRecord } from '../lib/turn/types'
import { getDataVaultFormSpec, subscribeDataVaultForms } from './store/data-vault-forms'
import { projectOfTask, projects, selectedProject } from './store/projects'
import { selection } from './store/selection'
import { listedTasks } from './store/tasks'

const isOpen = createStore(true)
/** In narrow windows it lies over the page, when it is called. */
const isDrawerOpen = createStore(false)

/** Begins when the App mounts. Gives back how to end it. */
export const watchRail = (): (() => void) => selection.subscribe(() => isDrawerOpen.set(false))

const COLUMN_FROM = 1040
/** People ask about a form while they fill it in: form and chat need the room more. */
const BESIDE_FORM_FROM = 1410

const subscribeWidth = (changed: () => void): (() => void) =>
  endAll([onEvent(window, 'resize', changed), subscribeDataVaultForms(changed)])
function hasRoom(): boolean {
  const { route, activeTaskId } = selection.get()
  const hasForm = route === 'task' && getDataVaultFormSpec(activeTaskId ?? '') !== null
  return window.innerWidth >= (hasForm ? BESIDE_FORM_FROM : COLUMN_FROM)
}

export function toggleRail(): void {
  const shown = hasRoom() ? isOpen : isDrawerOpen
  shown.set(!shown.get())
}

export type RailPlace = 'column' | 'drawer' | 'away'

export function useRailPlace(): RailPlace {
  const isWide = useSyncExternalStore(subscribeWidth, hasRoom)
  const [isColumnOpen, isCalled] = [useStore(isOpen), useStore(isDrawerOpen)]
  if (isWide) return isColumnOpen ? 'column' : 'away'
  return isCalled ? 'drawer' : 'away'
}

export interface RailSubject {
  readonly project: ProjectRecord | null
  /** Missing beside a project. */
  readonly task?: TaskRecord
}

/** Null where a screen has no rail. */
export function useRailSubject(): RailSubject | null {
  const { route, activeTaskId } = useStore(selection)
  const project = useStore(selectedProject)
  const task = useStore(listedTasks).find(({ id }) => id === activeTaskId)
  // The project of a task is found anew when the list of projects changes.
  useStore(projects)
  if (route === 'task') return task ? { task, project: projectOfTask(task) } : null
  return route === 'projects' && project && !project.shared ? { project } : null
}
