import { asText, textsOf } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import type { Turns } from '../agent/turns'
import { empty, json, notFound, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { HostedPages } from '../publishing/hosted-pages'
import type { SharedPage } from '../store/shared-pages'
import { takeDownFirst } from '../publishing/take-down'
import { GENERAL } from '../store/projects'
import type { Project, ProjectChange } from '../store/projects'
import type { Stores } from '../stores'
import { removeTask } from './tasks/conversations'

const REASONS = {
  name: [400, 'Give the project a name of up to 120 characters.'],
  taken: [409, 'There is already a project with that name.'],
  path: [400, 'That folder cannot be used for a project.'],
} as const

export const projectRoutes = (stores: Stores, turns: Turns, hosted: HostedPages) => {
  const { projects, conversations, artifacts, sharedPages, memory, skills, schedules } = stores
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
        const isInside = ({ id }: SharedPage) => artifacts.find(id)?.projectId === project.id
        for (const { id } of sharedPages.all().filter(isInside)) {
          const refusal = await takeDownFirst(stores, hosted, call, id)
          if (refusal) return refusal
        }
        const tasks = conversations.list().filter(({ projectId }) => projectId === project.id)
        for (const { id } of tasks) await removeTask(stores, turns, id)
        for (const schedule of schedules.all()) {
          if (schedule.projectId !== project.id || schedule.state !== 'active') continue
          await schedules.put({ ...schedule, state: 'paused' })
        }
        await artifacts.forget(project)
        await memory.remove(({ project_id: id }) => id === project.id)
        await projects.remove(project)
        return empty
      }),
    ),
  ]
}
