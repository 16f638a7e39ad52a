import { oneAtATime } from '../../../shared/queues'
import { asText, type JsonRecord, recordsOf, trimmed } from '../../../shared/json'
import type { Forge } from '../../practice/forge/forge'
import type { PullRequest } from '../../practice/forge/records'
import type { Repository } from '../../practice/forge/repositories'
import { statusOf } from '../../practice/forge/status'
import { reasonOf, Refusal } from '../../workbench/refusal'
import { atRest } from '../review'
import type { Task } from '../../workbench/store/task-store'
import { integrationOf } from './accounts'
import type { Account, Accounts } from './accounts'
import { copiesOf, placeOf, placesOf } from './plan'
import type { Place } from './plan'
import { push } from './push'
import type {
  Delivery,
  DeliveryPlan,
  PullRequestStatus,
} from '../../../shared/answers/coding/review'

const PULL_REQUEST_ACTIONS = ['ready', 'merge', 'resolve_thread'] as const

/** The way of a task's changes to others. All that leaves this machine was confirmed before. */
export interface Deliveries {
  readonly plan: (task: Task) => Promise<DeliveryPlan>
  /** One record for each draft, also for those that failed. */
  readonly open: (task: Task, request: JsonRecord) => Promise<readonly Delivery[]>
  readonly act: (task: Task, request: JsonRecord) => Promise<PullRequestStatus>
}

export function openDeliveries(forge: Forge, accounts: Accounts): Deliveries {
  const inTurn = oneAtATime()

  const accountOf = (task: Task, name: unknown) =>
    accounts.use(task.session().project_id, 'github', name)

  async function openOne(task: Task, account: Account, draft: JsonRecord): Promise<Delivery> {
    const folder = copiesOf(task.session()).find((one) => one.folder_id === draft.folder_id)
    if (!folder) throw new Refusal(404, 'This folder is not in the task any more.')
    const place = await placeOf(forge, folder)
    const { repository, head, branch, base } = place
    const about = recordFor(place, account)
    if (place.status === 'published') return known(task, { ...about, ...published(place.request) })
    try {
      if (place.status !== 'ready' || !repository || !head || !branch || !base) {
        throw new Refusal(409, place.detail || 'There is nothing to deliver.')
      }
      if (!isAsSeen(place, draft)) {
        throw new Refusal(409, `${folder.folder_name} has changed since you looked. Look again.`)
      }
      await push(forge, folder.workspace_path, head, branch)
      const [title, body] = [trimmed(draft.title), asText(draft.body)]
      const proposal = { base, branch, title: title || task.session().title, body }
      const request = await forge.pullRequests.open(repository, {
        ...proposal,
        author: account.label,
      })
      return keep(task, { ...about, ...published(request) })
    } catch (error) {
      return keep(task, { ...about, status: 'failed', detail: reasonOf(error) })
    }
  }

  return {
    async plan(task) {
      const session = task.session()
      const own = accounts.of(session.project_id, 'github')
      const places = await placesOf(forge, session)
      return {
        integrations: own.map((one) => ({
          ...integrationOf(one),
          detail: one.isConnected ? '' : `Connect ${one.label} again.`,
        })),
        items: places.map((place) => itemOf(place, accountFor(task, place, own))),
      }
    },
    open: (task, { drafts, connection_name: name }) =>
      inTurn(async () => {
        atRest(task)
        const account = accountOf(task, name)
        const records: Delivery[] = []
        for (const draft of recordsOf(drafts)) {
          records.push(await openOne(task, account, draft))
        }
        return records
      }),
    act: (task, { action: given, target_url: url, thread_id: thread, connection_name: name }) =>
      inTurn(async () => {
        const action = PULL_REQUEST_ACTIONS.find((one) => one === given)
        if (!action) throw new Refusal(400, 'This can’t be done with a pull request.')
        accountOf(task, name)
        const places = await placesOf(forge, task.session())
        const place = places.find(({ request }) => request?.id === url)
        if (!place?.request || !place.repository) {
          throw new Refusal(404, 'This pull request is none of this task’s.')
        }
        const { id } = place.request
        return statusOf(await actOn(place.repository, id, action, asText(thread)))
      }),
  }

  function actOn(
    repository: Repository,
    id: string,
    action: (typeof PULL_REQUEST_ACTIONS)[number],
    thread: string,
  ): Promise<PullRequest> {
    switch (action) {
      case 'ready':
        return forge.pullRequests.markReady(repository, id)
      case 'merge':
        return forge.pullRequests.merge(repository, id)
      case 'resolve_thread':
        return forge.pullRequests.resolve(repository, id, thread)
    }
  }
}

export function keep(task: Task, delivery: Delivery): Delivery {
  task.change({ deliveries: [...(task.session().deliveries ?? []), delivery] })
  return delivery
}

/** A request that comes twice, or after a server was killed, finds its record or makes it good. */
const known = (task: Task, delivery: Delivery): Delivery =>
  task
    .session()
    .deliveries?.find(
      (one) => one.external_url === delivery.external_url && one.status === 'published',
    ) ?? keep(task, delivery)

const recordFor = (place: Place, account: Account): Delivery => ({
  provider: 'github',
  action: 'draft_pull_request',
  target_url: place.remote ?? '',
  status: 'published',
  external_url: null,
  detail: '',
  folder_id: place.folder.folder_id,
  folder_name: place.folder.folder_name,
  base_branch: place.base,
  task_branch: place.branch,
  connection_name: account.name,
  created_at: new Date().toISOString(),
})

const published = (request: PullRequest | null) => ({ external_url: request?.id ?? null })

/** What goes out is what the person confirmed, to the last commit. */
const isAsSeen = (place: Place, draft: JsonRecord) =>
  draft.head_revision === place.head &&
  draft.task_branch === place.branch &&
  draft.base_branch === place.base &&
  draft.remote_url === place.remote

/** The one that opened the pull request, or the first that can. */
function accountFor(task: Task, { request }: Place, own: readonly Account[]) {
  const records = task.session().deliveries ?? []
  const opened = records.find((one) => request !== null && one.external_url === request.id)
  return opened?.connection_name ?? own.find(({ isConnected }) => isConnected)?.name ?? null
}

const itemOf = (place: Place, account: string | null): DeliveryPlan['items'][number] => ({
  folder_id: place.folder.folder_id,
  folder_name: place.folder.folder_name,
  workspace_path: place.folder.workspace_path,
  remote_url: place.remote,
  base_branch: place.base,
  task_branch: place.branch,
  head_revision: place.head,
  status: place.status,
  detail: place.detail,
  connection_name: account,
  external_url: place.request?.id ?? null,
  pull_request_status: place.request && statusOf(place.request),
  status_error: null,
})
