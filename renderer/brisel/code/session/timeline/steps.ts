/*
 * Turns the events of a stretch of work into the lines of its log. One pass over the events
 * gathers what a single event can't tell, such as which questions were answered and how each item
 * stands now. A filter then picks the items to show, and the newest event of each becomes no line,
 * one line, or one for each changed file.
 */
import { textOf } from '../../../../../shared/json'
import type { CodingEvent } from '../../../api/coding/records/events'
import { fileChangesOf, type FileChange } from '../diffs/file-changes'
import { remembered } from '../remembered'
import { isPlanUpdate, isStillAtWork, itemKeyOf, reasoningText } from './readers'

/** A line in the log of the agent's work. */
export type ActivityStepItem =
  | { readonly kind: 'step'; readonly key: string; readonly event: CodingEvent }
  | { readonly kind: 'change'; readonly key: string; readonly change: FileChange }

const isEmptyThought = (event: CodingEvent): boolean =>
  event.type === 'reasoning' && reasoningText(event) === ''

/** Each file that an edit changed has a line of its own. What still goes on has none. */
const stepsOf = remembered((event: CodingEvent): readonly ActivityStepItem[] => {
  const key = itemKeyOf(event)
  if (isEmptyThought(event) || isStillAtWork(event)) return []
  if (event.type !== 'file_change') return [{ kind: 'step', key, event }]
  return fileChangesOf(event).map((change, place) => ({
    kind: 'change',
    key: `${key}-${place}`,
    change,
  }))
})

/** What the agent has done in a stretch of work. */
export const activitySteps = remembered(
  (events: readonly CodingEvent[]): readonly ActivityStepItem[] => {
    // Filled before the filter runs, so that a question goes away although its answer stands later
    // in the list.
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
    // The set keeps the place where an item was first shown, while its content comes from the
    // latest event. A command started as event 3 and completed as event 9 is one line, in the
    // place of 3 with the content of 9.
    const shown = new Set(events.filter(isShown).map(itemKeyOf))
    return [...shown].flatMap((key) => {
      const event = latest.get(key)
      return event ? stepsOf(event) : []
    })
  },
)
