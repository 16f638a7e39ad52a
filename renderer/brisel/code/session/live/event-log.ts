import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'

const KEPT_EVENTS = 6000

interface LatestOfType {
  readonly latest: CodingEvent
  readonly latestWithText?: CodingEvent
}

/** The newest event of each type that occurred, also where it is no longer kept. */
export type LatestEvents = { readonly [Type in CodingEventType]?: LatestOfType }

export interface EventLog {
  /** In the order of their numbers, none twice. */
  readonly events: readonly CodingEvent[]
  readonly latestEvents: LatestEvents
}

export const EMPTY_LOG: EventLog = { events: [], latestEvents: {} }

/** Each number once, as it came last, in order. */
const inOrder = (events: readonly CodingEvent[]): readonly CodingEvent[] =>
  [...new Map(events.map((event) => [event.seq, event])).values()].toSorted(
    (one, other) => one.seq - other.seq,
  )

function merged(
  kept: readonly CodingEvent[],
  added: readonly CodingEvent[],
): readonly CodingEvent[] {
  const isNewer = (added[0]?.seq ?? 0) > (kept.at(-1)?.seq ?? -1)
  const all = isNewer ? [...kept, ...added] : inOrder([...kept, ...added])
  return all.slice(-KEPT_EVENTS)
}

const hasText = ({ text }: CodingEvent): boolean => text.trim() !== ''

function updated(
  known: LatestOfType | undefined,
  event: CodingEvent,
  events: readonly CodingEvent[],
): LatestOfType {
  const isLatest = !known || event.seq >= known.latest.seq
  const latest = isLatest ? event : known.latest
  const before = known?.latestWithText
  const isCopy = event.seq === before?.seq
  if (!isLatest && !isCopy) return known
  if (hasText(event)) return { latest, latestWithText: event }
  if (!isCopy) return { latest, latestWithText: before }
  const earlier = events.findLast(
    (one) => one.type === event.type && one.seq < event.seq && hasText(one),
  )
  return { latest, latestWithText: earlier }
}

/** Takes in events as they come: in pieces, twice, or late. */
export function addEvents(log: EventLog, incoming: readonly CodingEvent[]): EventLog {
  if (incoming.length === 0) return log
  const added = inOrder(incoming)
  const events = merged(log.events, added)
  const latestEvents: { [Type in CodingEventType]?: LatestOfType } = { ...log.latestEvents }
  for (const event of added) {
    latestEvents[event.type] = updated(latestEvents[event.type], event, events)
  }
  return { events, latestEvents }
}
