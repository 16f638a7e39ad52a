/** What of the workspace for code is open. */
import { changerOf, createStore } from '../../../lib/store'

/** Screens that stand in the place of a task. */
export const CODE_ROUTES = ['projects', 'tasks', 'connectors', 'skills'] as const
export type CodeRoute = (typeof CODE_ROUTES)[number]

export interface CodeNavigation {
  readonly selectedId: string | null
  /** The screen that begins a task is open. */
  readonly isNewTask: boolean
  readonly route: CodeRoute | null
  /** Whose tasks the list of tasks shows. Null for all. */
  readonly tasksProjectId: string | null
}

export const codeNavigation = createStore<CodeNavigation>({
  selectedId: null,
  isNewTask: false,
  route: null,
  tasksProjectId: null,
})

const change = changerOf(codeNavigation)

/** Opens a task, or without one the screen that begins one. */
export const selectCodeTask = (id: string | null): void =>
  change({ selectedId: id, isNewTask: id === null, route: null })

/** @param projectId shows only its tasks */
export const openCodeRoute = (route: CodeRoute, projectId: string | null = null): void =>
  change({ isNewTask: false, route, tasksProjectId: route === 'tasks' ? projectId : null })
