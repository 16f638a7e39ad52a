/** The rail at the side of a task or a project: what belongs to it. */
import { useSyncExternalStore } from 'react'
import { endAll } from '../../lib/end-all'
import { width as below } from '../../lib/page/breakpoints.json'
import { onEvent } from '../../lib/page/on-event'
import { createStore, useStore } from '../../lib/store'
import type { ProjectRecord } from '../lib/projects'
import type { TaskRecord } from '../lib/turn/types'
import type { PaneState } from './beside'
import { getDataVaultFormSpec, subscribeDataVaultForms } from './store/data-vault-forms'
import { projectOfTask, projects, selectedProject } from './store/projects'
import { selection } from './store/selection'
import { listedTasks } from './store/tasks'

const isOpen = createStore(true)
/** In narrow windows it lies over the page, when it is called. */
const isDrawerOpen = createStore(false)

export const closeRailDrawer = (): void => isDrawerOpen.set(false)

/** People ask about a form while they fill it in. Form and chat fit beside each other first. */
const FORM_WIDTH = 401

const openTask = (): TaskRecord | undefined => {
  const { route, activeTaskId } = selection.get()
  return route === 'task' ? listedTasks.get().find(({ id }) => id === activeTaskId) : undefined
}

function hasRoom(): boolean {
  const { route, activeTaskId } = selection.get()
  // A terminal takes all the width there is.
  if (openTask()?.harness === 'claude-code') return false
  const hasForm = route === 'task' && getDataVaultFormSpec(activeTaskId ?? '') !== null
  return window.innerWidth >= below.rail + (hasForm ? FORM_WIDTH : 0)
}

export function toggleRail(): void {
  const shown = hasRoom() ? isOpen : isDrawerOpen
  shown.set(!shown.get())
}

function railPlace(): 'column' | 'drawer' | 'away' {
  if (hasRoom()) return isOpen.get() ? 'column' : 'away'
  return isDrawerOpen.get() ? 'drawer' : 'away'
}

export interface RailSubject {
  readonly project: ProjectRecord | null
  /** Missing beside a project. */
  readonly task?: TaskRecord
}

/** Null where a screen has no rail. */
function railSubject(): RailSubject | null {
  const { route } = selection.get()
  const project = selectedProject.get()
  const task = openTask()
  if (route === 'task') return task ? { task, project: projectOfTask(task) } : null
  return route === 'projects' && project && !project.shared ? { project } : null
}

const sources = [isOpen, isDrawerOpen, selection, selectedProject, projects, listedTasks]

const subscribe = (changed: () => void): (() => void) =>
  endAll([
    onEvent(window, 'resize', changed),
    subscribeDataVaultForms(changed),
    ...sources.map((source) => source.subscribe(changed)),
  ])

export const railPane: PaneState = {
  get: () => (railSubject() ? railPlace() : 'away'),
  subscribe,
}

export const useRailPlace = () => useSyncExternalStore(subscribe, railPlace)

export function useRailSubject(): RailSubject | null {
  useStore(selection)
  useStore(listedTasks)
  useStore(selectedProject)
  // The project of a task is found anew when the list of projects changes.
  useStore(projects)
  return railSubject()
}
