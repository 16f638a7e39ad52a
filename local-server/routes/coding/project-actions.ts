import type { Coding } from '../../coding/coding'
import type { Session } from '../../workbench/records'
import { Refusal } from '../../workbench/refusal'
import { taskRoute } from './coding-route'

/** Commands of a project that people start themselves, and the page that these serve. */
export const projectActionRoutes = (coding: Coding) => {
  const { projectRuns } = coding
  return [
    taskRoute(coding, 'GET /project-actions', async (task) => {
      const session = task.session()
      const items = actionsOf(session).map(({ id, label, resource_id: resource }) => {
        const folder = session.workspaces.find((one) => one.folder_id === resource)
        return { id, label, resource_id: resource, resource_name: folder?.folder_name ?? '' }
      })
      return { items, ...(await projectRuns.preview(session)) }
    }),
    taskRoute(coding, 'POST /project-actions/run', async (task, { body }) => {
      const { resource_id: resource, command_id: id } = body
      const session = task.session()
      if (session.workspace_path === '') throw new Refusal(409, 'This task has no folder yet.')
      const action = actionsOf(session).find((one) => one.id === id && one.resource_id === resource)
      if (!action) throw new Refusal(404, 'The project has no such command any more.')
      const { id: terminal_id } = await projectRuns.start(task, action)
      const preview = await projectRuns.preview(task.session())
      return { terminal_id, label: action.label, ...preview }
    }),
  ]
}

const actionsOf = ({ project_commands: commands }: Session) =>
  commands.filter(({ phase }) => phase === 'run')
