import type { CodingEvent } from '../../../api/coding/records/events'
import { textOf } from '../../../lib/records'
import { fileChangesOf, type FileChange } from '../diffs/file-changes'
import { isPlanUpdate, itemKeyOf, reasoningText } from './readers'

/** A line in the log of the agent's work. Each file that an edit changed has its own. */
export type ActivityStepItem =
  | { readonly kind: 'step'; readonly key: string; readonly event: CodingEvent }
  | { readonly kind: 'change'; readonly key: string; readonly change: FileChange }

const isEmptyThought = (event: CodingEvent): boolean =>
  event.type === 'reasoning' && reasoningText(event) === ''

const WORK: ReadonlySet<string> = new Set(['command', 'tool', 'file_change'])

const isStillAtWork = ({ type, phase }: CodingEvent): boolean =>
  WORK.has(type) && (phase === 'started' || phase === 'progress')

function buildSteps(events: readonly CodingEvent[]): readonly ActivityStepItem[] {
  const answered = new Set<string>()
  const latest = new Map<string, CodingEvent>()
  for (const event of events) {
    if (event.type === 'approval' && event.phase === 'completed') {
      answered.add(textOf(event.data['approvalId']))
    }
    latest.set(itemKeyOf(event), event)
  }
  const plan = events.findLast(isPlanUpdate)
  const isShown = (event: CodingEvent): boolean => {
    if (event.type === 'usage' || event.type === 'diff' || isEmptyThought(event)) return false
    if (isPlanUpdate(event)) return event === plan
    if (event.type !== 'approval') return true
    return event.phase !== 'completed' && !answered.has(textOf(event.data['approvalId']))
  }
  const steps = new Map<string, readonly ActivityStepItem[]>()
  for (const event of events) {
    const key = itemKeyOf(event)
    const current = latest.get(key) ?? event
    if (steps.has(key) || !isShown(event)) continue
    if (isEmptyThought(current) || isStillAtWork(current)) steps.set(key, [])
    else if (current.type !== 'file_change') steps.set(key, [{ kind: 'step', key, event: current }])
    else {
      const changes = fileChangesOf(current)
      steps.set(
        key,
        changes.map((change, place) => ({ kind: 'change', key: `${key}-${place}`, change })),
      )
    }
  }
  return [...steps.values()].flat()
}

/** The timeline asks again with each event, and most groups have not changed. */
const known = new WeakMap<readonly CodingEvent[], readonly ActivityStepItem[]>()

/** What the agent has done in a stretch of work. What it is still doing is no step yet. */
export function activitySteps(events: readonly CodingEvent[]): readonly ActivityStepItem[] {
  const steps = known.get(events) ?? buildSteps(events)
  known.set(events, steps)
  return steps
}
