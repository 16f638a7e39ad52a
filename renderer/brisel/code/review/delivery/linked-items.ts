/** What the issues that a task is about have heard of it. */
import type { DeliveryRecord, SourceContext } from '../../../api/coding/records/session'

type Deliveries = readonly DeliveryRecord[]

const isPublished = (deliveries: Deliveries, { url }: SourceContext, action: string): boolean =>
  deliveries.some(
    (one) => one.target_url === url && one.action === action && one.status === 'published',
  )

export const hasFinalResult = (deliveries: Deliveries, item: SourceContext): boolean =>
  isPublished(deliveries, item, 'result')

/** Issues of services that the server can complete. Others only hear of the task. */
export const isOpenIssue = (deliveries: Deliveries, item: SourceContext): boolean =>
  item.kind === 'issue' &&
  (item.provider === 'github' || item.provider === 'linear') &&
  !isPublished(deliveries, item, 'complete_source')

export const latestDelivery = (
  deliveries: Deliveries,
  { url }: SourceContext,
): DeliveryRecord | undefined =>
  deliveries
    .filter((one) => one.target_url === url && one.action !== 'draft_pull_request')
    .toSorted((one, other) => (one.created_at < other.created_at ? 1 : -1))[0]
