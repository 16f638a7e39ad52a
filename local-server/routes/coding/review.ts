import { asText, trimmed } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import { FILE_ACTIONS } from '../../workbench/git/commit'
import { inspect } from '../../workbench/git/inspect'
import { Refusal } from '../../workbench/refusal'
import {
  actOnFile,
  applyTask,
  atRest,
  changedFiles,
  commitTask,
  makeBranch,
} from '../../coding/review'
import type { Task } from '../../workbench/store/task-store'
import { codingRoute, taskRoute } from './coding-route'

/** What a task has changed, and where that goes. */
export const reviewRoutes = (coding: Coding) => [
  taskRoute(coding, 'GET /git', gitState),
  taskRoute(coding, 'GET /diff', fileList),

  taskRoute(coding, 'POST /review/file', async (task, { body }) => {
    const { folder_id: folder, path, action: given } = body
    const action = FILE_ACTIONS.find((one) => one === given)
    if (!action) throw new Refusal(400, 'A file can be staged, unstaged or discarded.')
    await actOnFile(task, asText(folder) || 'folder', asText(path), action)
    return fileList(task)
  }),

  taskRoute(coding, 'POST /branch', async (task, { body }) => {
    await makeBranch(task, trimmed(body.name))
    return gitState(task)
  }),

  taskRoute(coding, 'POST /commit', async (task, { body }) => {
    const message = trimmed(body.message)
    atRest(task)
    await coding.work.betweenTurns(task, (signal) =>
      commitTask(task, message, coding.identities, signal),
    )
    return gitState(task)
  }),

  taskRoute(coding, 'POST /apply', (task) =>
    coding.work.takeOver(task, () => applyTask(task, coding.replaced(task))),
  ),

  codingRoute('GET /coding/git/identity', () => coding.identities.stored()),

  codingRoute('PUT /coding/git/identity', async ({ body }) => {
    const [name, email] = [trimmed(body.name), trimmed(body.email)]
    if (name === '' || !/^[^\s@]+@\S+$/.test(email)) {
      throw new Refusal(400, 'Git needs a name and an email address.')
    }
    await coding.identities.store({ name, email })
    return { name, email }
  }),
]

const fileList = async (task: Task) => ({ files: await changedFiles(task) })

const gitState = (task: Task) => inspect(task.session().workspaces[0]?.workspace_path ?? '')
