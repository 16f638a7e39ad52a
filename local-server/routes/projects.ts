import { asText, textsOf } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { empty, json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { GENERAL } from '../store/projects'
import type { Project, ProjectChange } from '../store/projects'
import type { Stores } from '../stores'
import type { Removal } from './removal'

const REASONS = {
  name: [400, 'Give the project a name of up to 120 characters.'],
  taken: [409, 'There is already a project with that name.'],
  path: [400, 'That folder cannot be used for a project.'],
} as const

export const projectRoutes = ({ projects, skills }: Stores, removal: Removal) => {
  const record = (project: Project) => {
    const isGeneral = project.name === GENERAL
    const directoryIsExternal = projects.isExternal(project)
    return {
      ...project,
      is_active: isGeneral,
      isActive: isGeneral,
      capabilities: {
        role: 'owner',
        directoryIsExternal,
        canEdit: true,
        canEditInstructions: true,
        // A folder of the person's own is theirs to rename.
        canRename: !isGeneral && !directoryIsExternal,
        canDelete: !isGeneral,
        canRun: true,
        canShare: false,
      },
    }
  }
  const answer = (change: ProjectChange) => {
    if (change.ok) return json(record(change.project))
    const [status, detail] = REASONS[change.reason]
    return refuse(status, detail)
  }
  /** Skills know their projects by name. */
  const renameInSkills = async (from: string, to: string) => {
    for (const skill of skills.all()) {
      const names = textsOf(skill.projects)
      if (!names.includes(from)) continue
      await skills.put({ ...skill, projects: names.map((name) => (name === from ? to : name)) })
    }
  }
  const onProject =
    (act: (project: Project, call: Call) => Reply | Promise<Reply>) => (call: Call) => {
      const project = projects.find(call.params.id ?? '')
      return project ? act(project, call) : notFound('This project')
    }

  return [
    route('GET /projects', () => json({ projects: projects.list().map(record) })),
    route('POST /projects', async (call) => {
      const { name, path } = await call.json()
      return answer(await projects.create(asText(name), asText(path) || undefined))
    }),
    route(
      'GET /projects/{id}',
      onProject((project) => json(record(project))),
    ),
    route(
      'PATCH /projects/{id}',
      onProject(async (project, call) => {
        if (!record(project).capabilities.canRename) {
          return refuse(409, 'This project cannot be renamed.')
        }
        const change = await projects.rename(project, asText((await call.json()).name))
        if (change.ok) await renameInSkills(project.name, change.project.name)
        return answer(change)
      }),
    ),
    route(
      'DELETE /projects/{id}',
      onProject(async (project, call) => {
        if (project.name === GENERAL) return refuse(409, 'The general project always stays.')
        return (await removal.projects(call, [project.id])) ?? empty
      }),
    ),
  ]
}
