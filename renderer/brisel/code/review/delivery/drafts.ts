/** Draft pull requests that are being written. */
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { WorkConnection } from '../../links/work-links'
import type { DeliveryItem } from './records'

/** What is written for one repository in place of what is written for all. */
export interface OwnWords {
  readonly title: string
  readonly body: string
}

/** As it stood when the person was asked: what is pushed is what they saw. */
export interface DraftRequest {
  readonly title: string
  readonly body: string
  readonly connection_name: string
  readonly drafts: readonly object[]
  /** The same for people: which repositories, and into what. */
  readonly items: readonly DeliveryItem[]
}

export const readyItems = (plan: DeliveryPlan | undefined): readonly DeliveryItem[] =>
  plan?.items.filter(({ status }) => status === 'ready') ?? []

/** What was chosen and is still ready. All, where nothing was. */
export function chosenAfter(
  chosen: readonly string[],
  plan: DeliveryPlan | undefined,
): readonly string[] {
  const ready = readyItems(plan).map(({ folder_id: id }) => id)
  return chosen.length > 0 ? chosen.filter((id) => ready.includes(id)) : ready
}

export const draftOf = (item: DeliveryItem, shared: OwnWords, own: OwnWords | undefined) => ({
  folder_id: item.folder_id,
  title: own?.title.trim() || shared.title,
  body: own ? own.body.trim() : shared.body,
  head_revision: item.head_revision,
  base_branch: item.base_branch,
  task_branch: item.task_branch,
  remote_url: item.remote_url,
})

interface GitHubAccounts {
  readonly isConnected: boolean
  /** Those of the project that the server can use, too. */
  readonly usable: readonly WorkConnection[]
}

export function githubAccounts(
  plan: DeliveryPlan | undefined,
  connections: readonly WorkConnection[],
): GitHubAccounts {
  const own = connections.filter(({ provider }) => provider === 'github')
  const known = plan?.integrations.filter(({ provider }) => provider === 'github') ?? []
  if (known.length === 0) return { isConnected: own.length > 0, usable: own }
  const names = known
    .filter(({ status }) => status === 'connected')
    .map(({ connection_name: name }) => name)
  return { isConnected: names.length > 0, usable: own.filter(({ name }) => names.includes(name)) }
}
