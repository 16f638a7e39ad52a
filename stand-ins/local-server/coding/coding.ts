import { basename, join } from 'node:path'
import type { JsonRecord } from '../../../shared/json'
import { textOrNull } from '../../../shared/json'
import { text, texts } from '../../http/calls'
import type { Stores } from '../store/stores'
import { openCollection } from '../store/collection'
import { openCleanUp } from './clean-up'
import type { CleanUp } from './clean-up'
import { openComputer } from './computer'
import type { Computer } from './computer'
import type { Wish } from './create'
import { openEngines } from './engines/engines'
import type { Engines } from './engines/engines'
import { prepareWorkspace } from './git/prepare'
import { openIdentities } from './git/identity'
import type { Identities } from './git/identity'
import { watchChanges } from './git/watch-changes'
import { runPhase } from './project-commands'
import { commandsOf, openCodeProjects, resourcesOf } from './projects'
import type { CodeProjects } from './projects'
import { openTaskStore } from './store/task-store'
import type { Task, TaskStore } from './store/task-store'
import { openUsage } from './usage'
import type { Usage } from './usage'
import { openWork } from './work/work'
import type { Work } from './work/work'

/** All that the routes for code work with. */
export interface Coding {
  readonly stores: Stores
  readonly tasks: TaskStore
  readonly work: Work
  readonly engines: Engines
  readonly computer: Computer
  /** The folders that a new task is to work on. */
  readonly wishOf: (body: JsonRecord) => Promise<Wish>
  readonly projects: CodeProjects
  readonly remove: (task: Task) => Promise<void>
  readonly cleanUp: CleanUp
  readonly identities: Identities
  readonly usage: Usage
  /** Makes the folders of a task, where they are missing. */
  readonly prepare: (task: Task, signal?: AbortSignal) => Promise<void>
  /** Where the files go that a hand-over replaces. */
  readonly replaced: (task: Task) => string
}

interface CodingSetting {
  /** The server's version. */
  readonly release: string
  /** How fast the practice agent plays. */
  readonly speed: number
}

/** @param state the server's own folder */
export function openCoding(
  state: string,
  stores: Stores,
  { speed, release }: CodingSetting,
): Coding {
  const folder = join(state, 'coding')
  const copies = join(folder, 'copies')
  const tasks = openTaskStore(join(folder, 'tasks'))
  const engines = openEngines(stores, speed)
  const prepare = async (task: Task, signal = new AbortController().signal) => {
    const isNew = await prepareWorkspace(copies, task, signal)
    if (isNew) await runPhase(task, 'setup', signal)
  }
  const work = openWork(tasks, {
    engineOf: engines.engineOf,
    prepare,
    watchChanges: (task) => watchChanges(task.session),
  })
  const projects = openCodeProjects(openCollection(folder, 'projects'), join(folder, 'clones'))
  const cleanUp = openCleanUp(openCollection(folder, 'left'), copies)
  return {
    stores,
    cleanUp,
    prepare,
    usage: openUsage(copies),
    computer: openComputer(openCollection(state, 'computers'), release),
    identities: openIdentities(openCollection(folder, 'identity')),
    replaced: ({ id }) => join(copies, id, 'replaced'),
    tasks,
    work,
    engines,
    projects,
    async wishOf(body) {
      const projectId = textOrNull(body.project_id)
      if (projectId === null) {
        const path = text(body.path)
        const source = {
          id: 'folder',
          name: basename(path),
          path,
          baseBranch: null,
          isClone: false,
        }
        return { project: null, commands: [], sources: [source], body }
      }
      const project = projects.get(projectId)
      const wanted = Array.isArray(body.resource_ids) ? texts(body.resource_ids) : null
      const resources = resourcesOf(project).filter(({ id }) => wanted?.includes(id) ?? true)
      return {
        project: { id: project.id, name: text(project.name) },
        commands: commandsOf(resources),
        sources: await Promise.all(resources.map(projects.sourceOf)),
        body,
      }
    },
    async remove(task) {
      await work.stop(task)
      await cleanUp.add(task.session())
      tasks.remove(task.id)
    },
  }
}
