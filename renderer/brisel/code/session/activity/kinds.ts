/*
 * Sorts the events of a session into kinds of activity and tells how far a piece of work has come.
 * A table keyed by event type picks the function that returns one kind per thing done, so an event
 * can count several times or not at all. Separate helpers collapse the events of one item into its
 * latest and tell running and failed steps from the rest.
 */
import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'
import { remembered } from '../remembered'
import { isHiddenToolItem, isPlanUpdate, itemKeyOf } from '../timeline/readers'
import { commandActionsOf } from './commands'

export const ACTIVITY_KIND_ORDER = [
  'edit',
  'command',
  'read',
  'search',
  'list',
  'tool',
  'plan',
  'compact',
  'retry',
] as const
export type ActivityKind = (typeof ACTIVITY_KIND_ORDER)[number]

/** The agent has summed up the conversation, to make room. */
export const isCompaction = ({ type, data }: CodingEvent): boolean =>
  type === 'tool' && data['type'] === 'contextCompaction'

const LOOKING: ReadonlyMap<string, ActivityKind> = new Map([
  ['read', 'read'],
  ['search', 'search'],
  ['listFiles', 'list'],
])

/**
 * A command counts as looking only if its actions are all known: a read and a search give two
 * kinds, a read and an unknown action give a single 'command'. So does a command without actions.
 */
function commandKinds(event: CodingEvent): readonly ActivityKind[] {
  const actions = commandActionsOf(event)
  const kinds = actions.flatMap(({ type }) => LOOKING.get(type) ?? [])
  return kinds.length > 0 && kinds.length === actions.length ? kinds : ['command']
}

function editKinds({ data: { changes } }: CodingEvent): readonly ActivityKind[] {
  const count = Array.isArray(changes) ? changes.length : 0
  return Array.from({ length: Math.max(1, count) }, () => 'edit')
}

type KindsOf = (event: CodingEvent) => readonly ActivityKind[]

const KINDS: Partial<Record<CodingEventType, KindsOf>> = {
  file_change: editKinds,
  tool: (event) => [isCompaction(event) ? 'compact' : 'tool'],
  error: () => ['retry'],
  command: commandKinds,
  plan: (event) => (isPlanUpdate(event) ? ['plan'] : []),
}

/** What an event counts as in the sum of a group, once for each thing done. */
export const activityKindsOf: KindsOf = remembered((event) => KINDS[event.type]?.(event) ?? [])

export const isRunningStep = (event: CodingEvent): boolean =>
  !isPlanUpdate(event) && (event.phase === 'started' || event.phase === 'progress')

/** How each piece of work stands, in the order in which they were begun. */
export function latestPerItem(events: readonly CodingEvent[]): readonly CodingEvent[] {
  // A Map keeps a key where it was first set, so a later event replaces the earlier one without
  // moving it: events of items A, B, A come out as the second A, then B.
  const latest = new Map<string, CodingEvent>()
  for (const event of events) {
    if (!isHiddenToolItem(event)) latest.set(itemKeyOf(event), event)
  }
  return [...latest.values()]
}

export function isFailedStep({ type, phase, data: { exitCode } }: CodingEvent): boolean {
  // Errors are counted as retries, so they don't mark a step as failed, whatever their phase.
  if (type === 'error') return false
  return phase === 'failed' || (typeof exitCode === 'number' && exitCode !== 0)
}
