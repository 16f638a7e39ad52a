/*
 * Sends the requests that take a task's changes from a diff to a commit, a pull request or a
 * publication. Each operation names the session in its route and reads the answer with a reader
 * from the records or with a small one declared here. Calls that change the files or the branch
 * answer with the new state, so the caller can replace what it shows without asking again.
 * Requests built on `Confirmed` must also carry the person's consent as a field.
 */
import { flag, itemsOf, listOf, maybe, number, raw, recordOf, text } from '../../readers'
import {
  readChangedFiles,
  readDeliveryPlan,
  readGitState,
  readProjectAction,
  readPullRequest,
} from '../records/review'
import { readDeliveryRecord, readSession, type DeliveryPolicy } from '../records/session'
import { ask } from '../request'

/**
 * `return_code` may be missing, which is not the same as 0, so compare it with care.
 */
const readCheck = recordOf({ label: text, return_code: maybe(number) })
/**
 * Spread into both readers below, so that the list of actions and a started action describe their
 * preview with the same two fields. `as const` keeps the exact shape from which the types are
 * derived.
 */
const PREVIEW = { preview_url: maybe(text), preview_pending: flag } as const
const readActions = recordOf({ items: listOf(readProjectAction), ...PREVIEW })
const readStarted = recordOf({ terminal_id: text, label: text, ...PREVIEW })
/** What a project command that was started comes to: a terminal, and perhaps a page to look at. */
export type StartedProjectAction = ReturnType<typeof readStarted>

const readAdopted = recordOf({ validate_count: number, run_count: number })
const readClaim = recordOf({ claimed: flag, attempts: number, limit: number })

interface FileReview {
  readonly folder_id: string
  readonly path: string
  readonly action: string
}

/**
 * Sent unchanged as the body. `resource_id` has the same name as in the records of
 * `readProjectAction`, the entries that `projectActions` lists.
 */
interface RunRequest {
  readonly resource_id: string
  readonly command_id: string
  readonly shell: string
}

/** What is done outside of this machine needs the person's word. */
interface Confirmed {
  readonly connection_name: string | null
  /**
   * The type is the literal `true`, so a plain boolean does not compile here and the caller has to
   * settle the question first.
   */
  readonly confirmed: true
}

interface DraftsRequest extends Confirmed {
  readonly title: string
  readonly body: string
  readonly drafts: readonly object[]
}

interface PullRequestAction extends Confirmed {
  /**
   * A closed set: another action has to be added here before a caller can send it.
   */
  readonly action: 'ready' | 'merge' | 'resolve_thread'
  readonly target_url: string
  readonly thread_id?: string
}

/**
 * Serves both `publish` and `completeSource`, which differ only in their route, so a change to its
 * fields reaches both.
 */
interface Publication extends Confirmed {
  readonly provider: string
  readonly action: string
  readonly target_url: string
  readonly text?: string
}

/** What a task changed, and its way to others. */
export const reviewOperations = {
  git: (id: string) => ask(readGitState, 'GET /sessions/{id}/git', { id }),
  diff: (id: string) => ask(readChangedFiles, 'GET /sessions/{id}/diff', { id }),
  // Answers with the same list type as `diff`.
  reviewFile: (id: string, review: FileReview) =>
    ask(readChangedFiles, 'POST /sessions/{id}/review/file', { id }, review),
  branch: (id: string, name: string) =>
    ask(readGitState, 'POST /sessions/{id}/branch', { id }, { name }),
  /** Refused with the code `git_identity_missing` where git does not know who commits. */
  commit: (id: string, message: string) =>
    ask(readGitState, 'POST /sessions/{id}/commit', { id }, { message }),
  // Passes an empty object as the body, as `validate` and `refreshProjectCommands` do, while other
  // operations without input leave the argument out.
  apply: (id: string) => ask(raw, 'POST /sessions/{id}/apply', { id }, {}),
  /** Runs the project's checks. */
  validate: (id: string) => ask(itemsOf(readCheck), 'POST /sessions/{id}/validate', { id }, {}),
  projectActions: (id: string) => ask(readActions, 'GET /sessions/{id}/project-actions', { id }),
  runProjectAction: (id: string, run: RunRequest) =>
    ask(readStarted, 'POST /sessions/{id}/project-actions/run', { id }, run),
  refreshProjectCommands: (id: string) =>
    ask(readAdopted, 'POST /sessions/{id}/project-commands/refresh', { id }, {}),

  deliveryPlan: (id: string) => ask(readDeliveryPlan, 'GET /sessions/{id}/delivery', { id }),
  // The answer is the whole session, not the policy alone.
  updateDeliveryPolicy: (id: string, policy: DeliveryPolicy) =>
    ask(readSession, 'PUT /sessions/{id}/delivery-policy', { id }, policy),
  // A claim that was not granted can come back as an ordinary answer with `claimed` false, so a
  // caller has to look at that field before it acts. `attempts` and `limit` come along in either
  // case.
  claimDeliveryAutomation: (id: string, fingerprint: string) =>
    ask(readClaim, 'POST /sessions/{id}/delivery-automation/claim', { id }, { fingerprint }),
  // One request can carry several drafts and answers with a list of delivery records, where
  // `publish` answers with a single one.
  draftPullRequests: (id: string, request: DraftsRequest) =>
    ask(itemsOf(readDeliveryRecord), 'POST /sessions/{id}/draft-pull-requests', { id }, request),
  pullRequestAction: (id: string, request: PullRequestAction) =>
    ask(readPullRequest, 'POST /sessions/{id}/pull-request-action', { id }, request),
  publish: (id: string, request: Publication) =>
    ask(readDeliveryRecord, 'POST /sessions/{id}/publish', { id }, request),
  completeSource: (id: string, request: Publication) =>
    ask(readDeliveryRecord, 'POST /sessions/{id}/source-action', { id }, request),
}
