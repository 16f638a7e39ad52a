import type { CodingEvent } from '../../../api/coding/records/events'
import type { TimelineItem } from '../timeline/fold'
import { isPlanUpdate } from '../timeline/readers'

const isMessage = (item: TimelineItem): boolean =>
  item.kind === 'event' && item.event.type === 'user_message'

/** What the person wrote last. */
export function lastMessage(items: readonly TimelineItem[]): CodingEvent | undefined {
  const item = items.findLast(isMessage)
  return item?.kind === 'event' ? item.event : undefined
}

/** The stretch of work that the agent is at, where it is at work. */
export function liveEvents(items: readonly TimelineItem[]): readonly CodingEvent[] {
  const last = items.at(-1)
  return last?.kind === 'activity' ? last.events : []
}

/** The agent's plan in the turn at work. */
export function currentPlan(items: readonly TimelineItem[]): CodingEvent | undefined {
  for (let place = items.length - 1; place >= 0; place -= 1) {
    const item = items[place]
    if (!item || isMessage(item)) return undefined
    const plan = item.kind === 'activity' ? item.events.findLast(isPlanUpdate) : undefined
    if (plan) return plan
  }
  return undefined
}
