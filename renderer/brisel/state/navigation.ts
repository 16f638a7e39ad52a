/** Moves between the App's screens. The address follows: see `address.ts`. */
import { ownProjectNamed, type ProjectRecord } from '../lib/projects'
import { onCodeModeChange, readCodeModePreference } from '../lib/settings/code-mode-preference'
import {
  composerPrefill,
  focusComposer,
  focusComposerAfterDialog,
  prefillComposer,
} from './store/composer'
import { comparePage } from './store/compare-page'
import {
  navPopoutOpen,
  openedWorkspaces,
  searchOpen,
  sidebarCollapsed,
  workspace,
  type AppWorkspace,
} from './store/frame'
import { openedSkill } from './store/opened-skill'
import { pendingProjectId, projects, selectedProject } from './store/projects'
import { noteStep, select, selection, showTask, type AppRouteName } from './store/selection'

function toChat(): void {
  noteStep()
  pendingProjectId.set(null)
  navPopoutOpen.set(false)
  searchOpen.set(false)
  workspace.set('brisel')
}

export function selectTask(id: string): void {
  toChat()
  showTask(id)
}

export function showNewTask(): void {
  toChat()
  select({ route: 'home', activeTaskId: null })
  composerPrefill.set(null)
  // On the home screen already, no new one takes the focus.
  focusComposer()
}

export function startTaskIn(project: ProjectRecord): void {
  selectedProject.set(project)
  showNewTask()
}

/** Starts a new task with a text in its composer. What stood there comes back when that is undone. */
export function prefillNewTask(text: string, projectName = 'general'): void {
  toChat()
  const project = ownProjectNamed(projectName, projects.get())
  if (project) selectedProject.set(project)
  select({ route: 'home', activeTaskId: null })
  prefillComposer({ text })
}

export function navigateTo(route: AppRouteName): void {
  toChat()
  if (route === 'projects') selectedProject.set(null)
  if (route === 'skills') openedSkill.set(null)
  if (route === 'compare') comparePage.set({ kind: 'list' })
  select({ route })
}

export function openProject(project: ProjectRecord): void {
  toChat()
  selectedProject.set(project)
  select({ route: 'projects' })
}

/** From a search, which knows projects by their id, name or folder. */
export function openProjectById(key = ''): void {
  const project = projects.get().find(({ id, name, path }) => [id, name, path].includes(key))
  if (project) openProject(project)
  else navigateTo('projects')
}

export function openSchedule(id: string): void {
  toChat()
  select({ route: 'schedule-detail', selectedScheduleId: id })
}

export function changeWorkspace(next: AppWorkspace): void {
  if (next === 'code' && !readCodeModePreference().enabled) return
  noteStep()
  navPopoutOpen.set(false)
  openedWorkspaces.set(new Set([...openedWorkspaces.get(), next]))
  workspace.set(next)
}

/** Whoever switches the workspace for code off leaves it, and finds it new when they come back. */
export const watchCodeMode = (): (() => void) =>
  onCodeModeChange(() => {
    if (readCodeModePreference().enabled) return
    workspace.set('brisel')
    openedWorkspaces.set(new Set(['brisel']))
  })

/** Only where the page gains by the room. */
const COLLAPSIBLE_ROUTES: ReadonlySet<AppRouteName> = new Set<AppRouteName>(['task'])

export const isCollapsible = (route: AppRouteName, shown: AppWorkspace): boolean =>
  shown === 'code' || COLLAPSIBLE_ROUTES.has(route)

export function toggleSidebar(): void {
  if (!isCollapsible(selection.get().route, workspace.get())) return
  sidebarCollapsed.set(!sidebarCollapsed.get())
}

export function closePopout(): void {
  if (!navPopoutOpen.get()) return
  navPopoutOpen.set(false)
  void focusComposerAfterDialog()
}

export const togglePopout = (): void =>
  navPopoutOpen.get() ? closePopout() : navPopoutOpen.set(true)

export const openSearch = (): void => searchOpen.set(true)
