import { json } from '../../../http/replies'
import type { Coding } from '../../coding/coding'
import { changesOf } from '../../coding/git/changes'
import { inspect } from '../../coding/git/inspect'
import type { Task } from '../../coding/store/task-store'
import { taskRoute } from './coding-route'

/** What a task has changed, and where that goes. */
export const reviewRoutes = (coding: Coding) => [
  taskRoute(coding, 'GET /git', async (task) =>
    json(await inspect(task.session().workspaces[0]?.workspace_path ?? '')),
  ),
  taskRoute(coding, 'GET /diff', async (task) => json({ files: await changedFiles(task) })),
]

const changedFiles = async (task: Task) =>
  (await Promise.all(task.session().workspaces.map(changesOf))).flat()
