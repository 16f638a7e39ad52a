import { textOf } from '../../../../../shared/json'
import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'
import { isHiddenToolItem, isPlanUpdate } from './readers'

/** Something said or decided, or a stretch of the agent's work. Its id is the number that it began with. */
export type TimelineItem =
  | { readonly kind: 'event'; readonly id: number; readonly event: CodingEvent }
  | { readonly kind: 'activity'; readonly id: number; readonly events: readonly CodingEvent[] }

type DraftItem =
  | { readonly kind: 'event'; readonly id: number; event: CodingEvent }
  | { readonly kind: 'activity'; readonly id: number; readonly events: CodingEvent[] }

const ACTIVITY_EVENT_TYPES: ReadonlySet<CodingEventType> = new Set([
  'reasoning',
  'tool',
  'command',
  'file_change',
  'diff',
  'usage',
  'error',
])

/** Their texts come in pieces. */
const STREAMED_TYPES: ReadonlySet<CodingEventType> = new Set([
  'agent_message',
  'reasoning',
  'command',
  'file_change',
  'child_work',
  'plan',
])

/** Of what a task's state tells, people only need to hear answers to commands, and that they must wait. */
const isNotice = ({ text, data }: CodingEvent): boolean =>
  data['reason'] === 'folder_busy' ||
  (text !== '' && (typeof data['command'] === 'string' || 'goal' in data))

const LEFT_OUT: Partial<Record<CodingEventType, (event: CodingEvent) => boolean>> = {
  // It stands in the queue.
  user_message: ({ phase, data }) => phase === 'pending' && textOf(data['queueId']) !== '',
  session: (event) => !isNotice(event),
  command_result: ({ phase, data }) => phase !== 'failed' && data['delivery'] !== 'confirmed',
  tool: isHiddenToolItem,
}

const isActivity = (event: CodingEvent): boolean =>
  ACTIVITY_EVENT_TYPES.has(event.type) ||
  (event.type === 'approval' && event.data['decision'] !== 'deny') ||
  isPlanUpdate(event)

const continues = (event: CodingEvent, last: CodingEvent): boolean =>
  event.type === last.type &&
  STREAMED_TYPES.has(event.type) &&
  (event.text !== '' || (event.item_id ?? null) !== null) &&
  (event.item_id ?? null) === (last.item_id ?? null) &&
  (event.turn_id ?? null) === (last.turn_id ?? null)

const joined = (last: CodingEvent, event: CodingEvent): CodingEvent => ({
  ...event,
  title: event.title || last.title,
  text: last.text + event.text,
  data: Object.keys(event.data).length > 0 ? event.data : last.data,
})

/** Adds one event to the end of a timeline that nobody else holds. */
function appendTimelineEvent(items: DraftItem[], event: CodingEvent): void {
  if (LEFT_OUT[event.type]?.(event)) return
  const item = items.at(-1)
  const last = item?.kind === 'activity' ? item.events.at(-1) : item?.event
  if (item && last && continues(event, last)) {
    if (item.kind === 'activity') item.events[item.events.length - 1] = joined(last, event)
    else item.event = joined(last, event)
  } else if (!isActivity(event)) {
    items.push({ kind: 'event', id: event.seq, event })
  } else if (item?.kind === 'activity') {
    item.events.push(event)
  } else {
    items.push({ kind: 'activity', id: event.seq, events: [event] })
  }
}

/** A timeline, with the events that it was made of. */
export interface TimelineFoldState {
  readonly sessionId: string
  readonly events: readonly CodingEvent[]
  readonly items: readonly TimelineItem[]
}

export const EMPTY_TIMELINE: TimelineFoldState = { sessionId: '', events: [], items: [] }

/** How many events come before a number. */
function countBefore(events: readonly CodingEvent[], seq: number): number {
  let from = 0
  let to = events.length
  while (from < to) {
    const middle = (from + to) >>> 1
    if ((events[middle]?.seq ?? seq) < seq) from = middle + 1
    else to = middle
  }
  return from
}

const lastSeqOf = (item: TimelineItem): number =>
  (item.kind === 'event' ? item.event.seq : item.events.at(-1)?.seq) ?? 0

/** Leaves out what only events before a number told. */
function trimmed(items: readonly TimelineItem[], first: number): readonly TimelineItem[] {
  const kept = items.filter((item) => lastSeqOf(item) >= first)
  const [oldest] = kept
  if (oldest?.kind !== 'activity') return kept
  const gone = countBefore(oldest.events, first)
  return gone === 0 ? kept : [{ ...oldest, events: oldest.events.slice(gone) }, ...kept.slice(1)]
}

/** Those who hold the old timeline keep it as it is. */
const copied = (item: TimelineItem): DraftItem =>
  item.kind === 'event' ? { ...item } : { ...item, events: [...item.events] }

/**
 * Brings a timeline up to date with the events of a task, in their order. Each new event is folded once.
 * One that comes late, between others, begins the timeline anew.
 */
export function foldTimeline(
  before: TimelineFoldState,
  sessionId: string,
  events: readonly CodingEvent[],
): TimelineFoldState {
  const [first] = events
  if (!first) return { ...EMPTY_TIMELINE, sessionId }
  const known = countBefore(events, (before.events.at(-1)?.seq ?? -1) + 1)
  const goesOn =
    before.sessionId === sessionId &&
    known > 0 &&
    known === before.events.length - countBefore(before.events, first.seq)
  const kept = goesOn ? trimmed(before.items, first.seq) : []
  if (goesOn && known === events.length) return { sessionId, events, items: kept }
  const items: DraftItem[] = [...kept.slice(0, -1), ...kept.slice(-1).map(copied)] as DraftItem[]
  for (let place = goesOn ? known : 0; place < events.length; place += 1) {
    const event = events[place]
    if (event) appendTimelineEvent(items, event)
  }
  return { sessionId, events, items }
}
