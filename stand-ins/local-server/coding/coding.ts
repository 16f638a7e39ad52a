import { basename, join } from 'node:path'
import type { JsonRecord } from '../../../shared/json'
import { text } from '../../http/calls'
import type { Stores } from '../store/stores'
import { openCollection } from '../store/collection'
import { openCleanUp } from './clean-up'
import type { CleanUp } from './clean-up'
import type { Wish } from './create'
import { openEngines } from './engines/engines'
import type { Engines } from './engines/engines'
import { prepareWorkspace } from './git/prepare'
import { openIdentities } from './git/identity'
import type { Identities } from './git/identity'
import { watchChanges } from './git/watch-changes'
import { openTaskStore } from './store/task-store'
import type { Task, TaskStore } from './store/task-store'
import { openWork } from './work/work'
import type { Work } from './work/work'

/** All that the routes for code work with. */
export interface Coding {
  readonly stores: Stores
  readonly tasks: TaskStore
  readonly work: Work
  readonly engines: Engines
  /** The folders that a new task is to work on. */
  readonly sourcesOf: (body: JsonRecord) => Omit<Wish, 'body'>
  readonly remove: (task: Task) => Promise<void>
  readonly cleanUp: CleanUp
  readonly identities: Identities
  /** Where the files go that a hand-over replaces. */
  readonly replaced: (task: Task) => string
}

interface CodingSetting {
  /** How fast the practice agent plays. */
  readonly speed: number
}

/** @param state the server's own folder */
export function openCoding(state: string, stores: Stores, { speed }: CodingSetting): Coding {
  const folder = join(state, 'coding')
  const copies = join(folder, 'copies')
  const tasks = openTaskStore(join(folder, 'tasks'))
  const engines = openEngines(stores, speed)
  const work = openWork(tasks, {
    engineOf: engines.engineOf,
    prepare: (task, signal) => prepareWorkspace(copies, task, signal),
    watchChanges: (task) => watchChanges(task.session),
  })
  const cleanUp = openCleanUp(openCollection(folder, 'left'), copies)
  return {
    stores,
    cleanUp,
    identities: openIdentities(openCollection(folder, 'identity')),
    replaced: ({ id }) => join(copies, id, 'replaced'),
    tasks,
    work,
    engines,
    sourcesOf(body) {
      const path = text(body.path)
      return {
        project: null,
        sources: [{ id: 'folder', name: basename(path), path, baseBranch: null }],
      }
    },
    async remove(task) {
      await work.stop(task)
      await cleanUp.add(task.session())
      tasks.remove(task.id)
    },
  }
}
