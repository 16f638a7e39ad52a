import { createStore } from '../../../lib/store'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'
import type { ListStatus } from './list-status'
import { selection } from './selection'

export const projects = createStore<readonly ProjectRecord[]>([])
export const projectsStatus = createStore<ListStatus>('loading')
/** Shown on the projects screen, and chosen for new tasks. */
export const selectedProject = createStore<ProjectRecord | null>(null)
/** From a link, until the list tells which project it names. */
export const pendingProjectId = createStore<string | null>(null)

export const runnableProjects = (): readonly ProjectRecord[] =>
  projects.get().filter(isRunnableProject)

export const selectedRunnableProject = (): ProjectRecord | null => {
  const selected = selectedProject.get()
  return isRunnableProject(selected) ? selected : null
}

export const runnableGeneral = (): ProjectRecord | undefined =>
  runnableProjects().find(({ name }) => name === 'general')

/** Keeps the selection on the fresh record of its project. */
export function setProjects(next: readonly ProjectRecord[]): void {
  projects.set(next)
  projectsStatus.set('ready')
  const selected = selectedProject.get()
  const fresh = next.find(({ id, name }) =>
    selected?.id ? id === selected.id : name === selected?.name,
  )
  if (fresh) selectedProject.set(fresh)
  // It is gone. Whoever still writes on its own page stays there, unless its owner has taken it back.
  else if (selected?.shared || selection.get().route !== 'projects') selectedProject.set(null)
}

type Placed = Pick<TaskRecord, 'projectName' | 'projectId' | 'projectPath'>

/** The project that a task runs in, as far as it can be told. */
export function projectOfTask({ projectName, projectPath }: Placed): ProjectRecord | null {
  const runnable = runnableProjects()
  const named = projectName && runnable.find(({ name }) => name === projectName)
  const placed = projectPath && runnable.find(({ path }) => path === projectPath)
  if (named || placed) return named || placed || null
  if (!projectPath) return selectedRunnableProject()
  const folder = projectPath.split(/[\\/]/).findLast((part) => part !== '')
  return { id: projectPath, path: projectPath, name: projectName || folder || projectPath }
}
