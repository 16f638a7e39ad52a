/** The way back for who looks something up in the middle of something else: an account, or a skill. */
import { createStore } from '../../../lib/store'
import { codeNavigation } from '../data/navigation'
import { selectCodeProject } from '../data/use-code-projects'
import { keepProjectDialog } from './project-dialog'
import { showCodeRoute, showCodeTask, startCodeTask } from './steps'

interface ConnectorsReturn {
  /** New accounts are added to this project. */
  readonly projectId: string | null
  /** To a list, to an open task, or to the one that is being put together. */
  readonly to: 'projects' | 'tasks' | 'session' | 'new-task'
  /** Whose tasks the list of tasks showed. */
  readonly tasksProjectId: string | null
}

export const connectorsReturn = createStore<ConnectorsReturn | null>(null)

function placeNow(): ConnectorsReturn['to'] {
  const { route, selectedId } = codeNavigation.get()
  if (route === 'projects' || route === 'tasks') return route
  return selectedId === null ? 'new-task' : 'session'
}

function lookUp(route: 'connectors' | 'skills', projectId: string | null): void {
  const to = placeNow()
  const { tasksProjectId } = codeNavigation.get()
  keepProjectDialog(() => showCodeRoute(route))
  connectorsReturn.set({ projectId, to, tasksProjectId })
}

/** @param projectId that the person is busy with */
export const visitConnectors = (projectId: string | null): void => lookUp('connectors', projectId)

/** @param projectId that the person is busy with */
export const visitSkills = (projectId: string | null): void => lookUp('skills', projectId)

/** Goes on where the person was before they looked something up. */
export function goBack(): void {
  const { to = 'new-task', projectId = null, tasksProjectId = null } = connectorsReturn.get() ?? {}
  const { selectedId } = codeNavigation.get()
  keepProjectDialog(() => {
    if (projectId !== null) selectCodeProject(projectId)
    if (to === 'projects') showCodeRoute('projects')
    else if (to === 'tasks') showCodeRoute('tasks', tasksProjectId)
    else if (to === 'session' && selectedId !== null) showCodeTask(selectedId)
    else startCodeTask()
  })
}
