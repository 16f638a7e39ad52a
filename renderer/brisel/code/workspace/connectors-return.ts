/** The way back for who went to the connectors in the middle of something else. */
import { createStore } from '../../../lib/store'
import { codeNavigation } from '../data/navigation'
import { selectCodeProject } from '../data/use-code-projects'
import { keepProjectDialog } from './project-dialog'
import { showCodeRoute, showCodeTask, startCodeTask } from './steps'

interface ConnectorsReturn {
  /** New accounts are added to this project. */
  readonly projectId: string | null
  /** To the projects, to an open task, or to the one that is being put together. */
  readonly to: 'projects' | 'session' | 'new-task'
}

export const connectorsReturn = createStore<ConnectorsReturn | null>(null)

function placeNow(): ConnectorsReturn['to'] {
  const { route, selectedId } = codeNavigation.get()
  if (route === 'projects') return 'projects'
  return selectedId === null ? 'new-task' : 'session'
}

/** @param projectId that the person is busy with */
export function visitConnectors(projectId: string | null): void {
  const to = placeNow()
  keepProjectDialog(() => showCodeRoute('connectors'))
  connectorsReturn.set({ projectId, to })
}

/** @planned for the connectors' way back */
export function leaveConnectors(): void {
  const { to = 'new-task', projectId = null } = connectorsReturn.get() ?? {}
  const { selectedId } = codeNavigation.get()
  keepProjectDialog(() => {
    if (to === 'projects') {
      selectCodeProject(projectId)
      showCodeRoute('projects')
    } else if (to === 'session' && selectedId !== null) showCodeTask(selectedId)
    else startCodeTask()
  })
}
