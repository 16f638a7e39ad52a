import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { JsonRecord } from '../../../shared/json'
import { text } from '../../http/calls'
import type { Stores } from '../store/stores'
import type { Wish } from './create'
import { openEngines } from './engines/engines'
import type { Engines } from './engines/engines'
import { copiesOf, prepareWorkspace } from './git/prepare'
import { watchChanges } from './git/watch-changes'
import { removeWorktree } from './git/worktrees'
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
  return {
    stores,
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
      for (const one of task.session().workspaces) {
        if (one.workspace_kind !== 'git_worktree' || one.repository_root === null) continue
        const tree = join(copiesOf(copies, task), 'trees', one.folder_name)
        await removeWorktree(one.repository_root, tree, one.task_branch)
      }
      await rm(copiesOf(copies, task), { recursive: true, force: true })
      tasks.remove(task.id)
    },
  }
}
