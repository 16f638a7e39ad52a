/** What people ask for in the review of a task. Failures show in the panel, and above the composer. */
import { ApiError } from '../../api/core'
import { codingApi } from '../../api/coding/client'
import type { GitIdentity } from '../../api/coding/operations/computers'
import type { CodeDiffFile } from '../../api/coding/records/review'
import { runTaskAction } from '../data/task-actions'
import { createKept, keepText, keptText } from './kept'
import { folderIdOf } from './task-folders'

export type FileAction = 'stage' | 'unstage' | 'discard'

export const actOnFile = (taskId: string, file: CodeDiffFile, action: FileAction) =>
  runTaskAction(() =>
    codingApi.reviewFile(taskId, { folder_id: folderIdOf(file), path: file.path, action }),
  )

/** Begins another turn of the agent. */
export const askAgent = (taskId: string, prompt: string) =>
  runTaskAction(() => codingApi.turn(taskId, prompt), { reloadsList: true })

export const createBranch = (taskId: string, name: string) =>
  runTaskAction(() => codingApi.branch(taskId, name))

// --- Commits ---------------------------------------------------------------------------------

/** The message of the commit that waits until git knows who makes it. */
const waiting = createKept<string | null>(null)
export const useWaitingCommit = waiting.useKept

export const COMMIT_MESSAGE = 'commit'

/** The hooks of a repository can take long, or never end. */
const committing = createKept(false)
export const useIsCommitting = (taskId: string): boolean => committing.useKept(taskId)[0]

export const stopCommit = (taskId: string) => codingApi.cancel(taskId)

async function commit(taskId: string, message: string) {
  committing.keep(taskId, true)
  try {
    await codingApi.commit(taskId, message)
  } finally {
    committing.keep(taskId, false)
  }
}

/** Answers whether it was made. Otherwise git has to know first who makes it. */
export const commitChanges = (taskId: string, message: string): Promise<boolean> =>
  runTaskAction(
    async () => {
      try {
        await commit(taskId, message)
      } catch (failure) {
        if (!(failure instanceof ApiError) || failure.code !== 'git_identity_missing') throw failure
        waiting.keep(taskId, message)
        return false
      }
      waiting.keep(taskId, null)
      if (keptText(taskId, COMMIT_MESSAGE).trim() === message) keepText(taskId, COMMIT_MESSAGE, '')
      return true
    },
    { letsWrite: true },
  )

export async function commitAs(taskId: string, identity: GitIdentity, message: string) {
  await codingApi.setGitIdentity(identity)
  await commitChanges(taskId, message)
}
