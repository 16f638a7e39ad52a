import { route, sending } from '../../core'
import { flag, itemsOf, listOf, maybe, number, recordOf, text } from '../records/fields'
import {
  readDeliveryPlan,
  readDiffFile,
  readGitState,
  readProjectAction,
  readPullRequest,
  type CodeDiffFile,
  type DeliveryPlan,
  type GitState,
  type PullRequestStatus,
} from '../records/review'
import {
  readDeliveryRecord,
  readSession,
  type CodingSession,
  type DeliveryPolicy,
  type DeliveryRecord,
} from '../records/session'
import { codingRequest } from '../request'

const readFiles = recordOf({ files: listOf(readDiffFile) })
const readCheck = recordOf({ label: text, return_code: maybe(number) })
const readActions = recordOf({
  items: listOf(readProjectAction),
  preview_url: maybe(text),
  preview_pending: flag,
})
const readStarted = recordOf({
  terminal_id: text,
  label: text,
  preview_url: maybe(text),
  preview_pending: flag,
})
/** What a project command that was started comes to: a terminal, and perhaps a page to look at. */
export type StartedProjectAction = ReturnType<typeof readStarted>

const readAdopted = recordOf({ validate_count: number, run_count: number })
const readClaim = recordOf({ claimed: flag, attempts: number, limit: number })

interface FileReview {
  readonly folder_id: string
  readonly path: string
  readonly action: string
}

interface RunRequest {
  readonly resource_id: string
  readonly command_id: string
  readonly shell: string
}

/** What is done outside of this machine needs the person's word. */
interface Confirmed {
  readonly connection_name: string | null
  readonly confirmed: true
}

interface DraftsRequest extends Confirmed {
  readonly title: string
  readonly body: string
  readonly drafts: readonly object[]
}

interface PullRequestAction extends Confirmed {
  readonly action: 'ready' | 'merge' | 'resolve_thread'
  readonly target_url: string
  readonly thread_id?: string
}

interface Publication extends Confirmed {
  readonly provider: string
  readonly action: string
  readonly target_url: string
  readonly text?: string
}

const post = (id: string, path: string, body: object = {}): Promise<unknown> =>
  codingRequest(route`/sessions/${id}` + path, sending('POST', body))

/** What a task changed, and its way to others. */
export const reviewOperations = {
  git: async (id: string): Promise<GitState> =>
    readGitState(await codingRequest(route`/sessions/${id}/git`)),
  diff: async (id: string): Promise<readonly CodeDiffFile[]> =>
    readFiles(await codingRequest(route`/sessions/${id}/diff`)).files,
  reviewFile: async (id: string, review: FileReview): Promise<readonly CodeDiffFile[]> =>
    readFiles(await post(id, '/review/file', review)).files,
  branch: async (id: string, name: string): Promise<GitState> =>
    readGitState(await post(id, '/branch', { name })),
  /** Refused with the code `git_identity_missing` where git does not know who commits. */
  commit: async (id: string, message: string): Promise<GitState> =>
    readGitState(await post(id, '/commit', { message })),
  apply: (id: string): Promise<unknown> => post(id, '/apply'),
  /** Runs the project's checks. */
  validate: async (id: string): Promise<readonly ReturnType<typeof readCheck>[]> =>
    itemsOf(readCheck)(await post(id, '/validate')),
  projectActions: async (id: string): Promise<ReturnType<typeof readActions>> =>
    readActions(await codingRequest(route`/sessions/${id}/project-actions`)),
  runProjectAction: async (id: string, run: RunRequest): Promise<StartedProjectAction> =>
    readStarted(await post(id, '/project-actions/run', run)),
  refreshProjectCommands: async (id: string): Promise<ReturnType<typeof readAdopted>> =>
    readAdopted(await post(id, '/project-commands/refresh')),

  deliveryPlan: async (id: string): Promise<DeliveryPlan> =>
    readDeliveryPlan(await codingRequest(route`/sessions/${id}/delivery`)),
  updateDeliveryPolicy: async (id: string, policy: DeliveryPolicy): Promise<CodingSession> => {
    const path = route`/sessions/${id}/delivery-policy`
    return readSession(await codingRequest(path, sending('PUT', policy)))
  },
  claimDeliveryAutomation: async (
    id: string,
    fingerprint: string,
  ): Promise<ReturnType<typeof readClaim>> =>
    readClaim(await post(id, '/delivery-automation/claim', { fingerprint })),
  draftPullRequests: async (
    id: string,
    request: DraftsRequest,
  ): Promise<readonly DeliveryRecord[]> =>
    itemsOf(readDeliveryRecord)(await post(id, '/draft-pull-requests', request)),
  pullRequestAction: async (id: string, request: PullRequestAction): Promise<PullRequestStatus> =>
    readPullRequest(await post(id, '/pull-request-action', request)),
  publish: async (id: string, request: Publication): Promise<DeliveryRecord> =>
    readDeliveryRecord(await post(id, '/publish', request)),
  completeSource: async (id: string, request: Publication): Promise<DeliveryRecord> =>
    readDeliveryRecord(await post(id, '/source-action', request)),
}
