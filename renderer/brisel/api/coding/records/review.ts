import { flag, listOf, maybe, number, only, recordOf, said, text } from '../../readers'

export const readDiffFile = recordOf({
  path: text,
  status: text,
  additions: number,
  deletions: number,
  binary: flag,
  patch: text,
  folder_id: maybe(text),
  folder_name: maybe(text),
  staged: flag,
  unstaged: flag,
  is_committed: maybe(flag),
  /** Why applying and committing leave it where it is. */
  left_out: maybe(text),
})
/** One changed file of a task. */
export type CodeDiffFile = ReturnType<typeof readDiffFile>
export const readChangedFiles = only('files', listOf(readDiffFile))

export const readPullRequest = recordOf({
  state: text,
  review_state: text,
  ci_state: text,
  number: number,
  title: text,
  url: text,
  updated_at: text,
  detail: said,
  checks: listOf(
    recordOf({
      id: maybe(text),
      name: text,
      state: text,
      url: text,
      detail: said,
      annotations: listOf(
        recordOf({
          path: text,
          start_line: number,
          end_line: number,
          level: text,
          title: text,
          message: text,
        }),
      ),
    }),
  ),
  feedback: listOf(
    recordOf({
      id: text,
      author: text,
      state: text,
      body: text,
      url: text,
      path: maybe(text),
      line: maybe(number),
      thread_id: maybe(text),
      resolved: flag,
      outdated: flag,
      created_at: text,
    }),
  ),
})
export type PullRequestStatus = ReturnType<typeof readPullRequest>

export const readDeliveryPlan = recordOf({
  integrations: listOf(
    recordOf({
      provider: text,
      connection_name: text,
      label: text,
      status: text,
      detail: maybe(said),
    }),
  ),
  items: listOf(
    recordOf({
      folder_id: text,
      folder_name: text,
      workspace_path: text,
      remote_url: maybe(text),
      base_branch: maybe(text),
      task_branch: maybe(text),
      head_revision: maybe(text),
      status: text,
      detail: maybe(said),
      connection_name: maybe(text),
      external_url: maybe(text),
      pull_request_status: maybe(readPullRequest),
      status_error: maybe(said),
    }),
  ),
})
/** What of a task can become pull requests, and how those stand that exist. */
export type DeliveryPlan = ReturnType<typeof readDeliveryPlan>

export const readProjectAction = recordOf({
  id: text,
  label: text,
  resource_id: text,
  resource_name: text,
})
/** A command of the project that the person can start. */
export type ProjectAction = ReturnType<typeof readProjectAction>

export const readTerminal = recordOf({
  id: text,
  label: said,
  created_at: text,
  status: text,
  exit_code: maybe(number),
})
export type CodeTerminal = ReturnType<typeof readTerminal>

export const readGitState = recordOf({ branch: maybe(text), revision: maybe(text), dirty: flag })
/** How the repository of a task's working copy stands. */
export type GitState = ReturnType<typeof readGitState>
