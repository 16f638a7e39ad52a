/*
 * Shapes what the server tells about changed files, pull requests, delivery, terminals and the
 * state of git. Larger records are put together from smaller readers, so a pull request inside a
 * delivery plan has the same type as one read alone. Fields wrapped in `maybe` can be undefined,
 * and callers have to handle that.
 */
import { all, flag, listOf, maybe, number, only, recordOf, said, text } from '../../readers'

/**
 * `staged` and `unstaged` are independent flags, so one file can have both. `is_committed` may be
 * missing, which differs from false. The folder fields are optional, so a path alone may not tell
 * which folder a file is in.
 */
export const readDiffFile = recordOf({
  ...all(text, 'path', 'status', 'patch'),
  ...all(number, 'additions', 'deletions'),
  ...all(flag, 'binary', 'staged', 'unstaged'),
  ...all(maybe(text), 'folder_id', 'folder_name', 'left_out'),
  is_committed: maybe(flag),
})
export type CodeDiffFile = ReturnType<typeof readDiffFile>
/**
 * Reads the list under `files`. The session diff, the file review and the repository diff of a
 * project all use it.
 */
export const readChangedFiles = only('files', listOf(readDiffFile))

/**
 * The bare `number` is a field of that name, read by the reader of the same name; renaming the
 * import would rename the field. Checks and feedback carry their own states beside the overall
 * `review_state` and `ci_state`, and nothing here compares them.
 */
export const readPullRequest = recordOf({
  ...all(text, 'state', 'review_state', 'ci_state', 'title', 'url', 'updated_at'),
  number,
  detail: said,
  checks: listOf(
    recordOf({
      id: maybe(text),
      ...all(text, 'name', 'state', 'url'),
      detail: said,
      annotations: listOf(
        recordOf({
          ...all(text, 'path', 'level', 'title', 'message'),
          ...all(number, 'start_line', 'end_line'),
        }),
      ),
    }),
  ),
  feedback: listOf(
    recordOf({
      ...all(text, 'id', 'author', 'state', 'body', 'url', 'created_at'),
      ...all(maybe(text), 'path', 'thread_id'),
      line: maybe(number),
      ...all(flag, 'resolved', 'outdated'),
    }),
  ),
})
export type PullRequestStatus = ReturnType<typeof readPullRequest>

/**
 * Each item stands for one folder of the task. `pull_request_status` may be missing even where
 * `external_url` is there, as the two are read independently.
 */
export const readDeliveryPlan = recordOf({
  integrations: listOf(
    recordOf({
      ...all(text, 'provider', 'connection_name', 'label', 'status'),
      detail: maybe(said),
    }),
  ),
  items: listOf(
    recordOf({
      ...all(text, 'folder_id', 'folder_name', 'workspace_path', 'status'),
      ...all(maybe(text), 'remote_url', 'base_branch', 'task_branch', 'head_revision'),
      ...all(maybe(text), 'connection_name', 'external_url'),
      ...all(maybe(said), 'detail', 'status_error'),
      pull_request_status: maybe(readPullRequest),
    }),
  ),
})
export type DeliveryPlan = ReturnType<typeof readDeliveryPlan>

/**
 * `all` gives the complete shape here, since the four fields are all plain text.
 */
export const readProjectAction = recordOf(all(text, 'id', 'label', 'resource_id', 'resource_name'))
export type ProjectAction = ReturnType<typeof readProjectAction>

/**
 * `exit_code` may be missing, so test for that before comparing it with 0.
 */
export const readTerminal = recordOf({
  ...all(text, 'id', 'created_at', 'status'),
  label: said,
  exit_code: maybe(number),
})
export type CodeTerminal = ReturnType<typeof readTerminal>

/**
 * Both `branch` and `revision` can be missing, whatever `dirty` says.
 */
export const readGitState = recordOf({ branch: maybe(text), revision: maybe(text), dirty: flag })
/** How the repository of a task's working copy stands. */
export type GitState = ReturnType<typeof readGitState>
