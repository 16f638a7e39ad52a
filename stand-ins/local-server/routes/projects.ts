import { text } from '../../http/calls'
import { empty, json, notFound, refuse } from '../../http/replies'
import { route } from '../../http/router'
import type { Stores } from '../store/stores'
import { GENERAL } from '../store/projects'
import type { NewProject, Project } from '../store/projects'

const REASONS = {
  name: [400, 'Give the project a name of up to 120 characters.'],
  taken: [409, 'There is a project of that name already.'],
  path: [400, 'That folder cannot be used for a project.'],
} as const

export const projectRoutes = ({ projects }: Stores) => {
  const record = (project: Project) => ({
    ...project,
    is_active: project.name === GENERAL,
    isActive: project.name === GENERAL,
    capabilities: {
      role: 'owner',
      canEdit: project.name !== GENERAL,
      canDelete: project.name !== GENERAL,
      canRun: true,
      canShare: false,
    },
  })
  const answer = (result: NewProject) => {
    if (result.ok) return json(record(result.project))
    const [status, detail] = REASONS[result.reason]
    return refuse(status, detail)
  }

  return [
    route('GET /projects', () => json({ projects: projects.list().map(record) })),
    route('POST /projects', async (call) => {
      const { name, path } = await call.json()
      return answer(await projects.create(text(name), text(path) || undefined))
    }),
    route('GET /projects/{id}', ({ params: { id = '' } }) => {
      const project = projects.find(id)
      return project ? json(record(project)) : notFound('This project')
    }),
    route('PATCH /projects/{id}', async ({ params: { id = '' }, ...call }) => {
      const { name } = await call.json()
      return projects.find(id)
        ? answer(await projects.rename(id, text(name)))
        : notFound('This project')
    }),
    route('DELETE /projects/{id}', async ({ params: { id = '' } }) => {
      const project = projects.find(id)
      if (!project) return notFound('This project')
      if (project.name === GENERAL) return refuse(400, 'The general project always stays.')
      await projects.remove(project.id)
      return empty
    }),
  ]
}
