import type { CodingEvent } from '../../../api/coding/records/events'
import { formatWorkedDuration } from './durations'
import type { TimelineItem } from './fold'
import { activitySteps } from './steps'

/** An item as it is, or what of a finished turn stands in its place. */
export type TimelineEntry =
  | TimelineItem
  | {
      readonly kind: 'worked'
      readonly id: number
      readonly items: readonly TimelineItem[]
      /** Empty where it is not known. */
      readonly duration: string
    }
  | {
      readonly kind: 'answer'
      readonly id: number
      readonly event: CodingEvent
      /** What the turn changed. */
      readonly diff?: CodingEvent
    }

const isOfType = (item: TimelineItem, type: 'user_message' | 'agent_message'): boolean =>
  item.kind === 'event' && item.event.type === type

/** Older tasks tell the end of an answer as one of its own, without a word. */
const isSilent = (item: TimelineItem): boolean =>
  isOfType(item, 'agent_message') && item.kind === 'event' && item.event.text.trim() === ''

/** The last thing that the agent said in each turn that has ended. */
export function finalAnswerSeqs(
  items: readonly TimelineItem[],
  isActive: boolean,
): ReadonlySet<number> {
  const answers = new Set<number>()
  let candidate: number | undefined
  const take = () => {
    if (candidate !== undefined) answers.add(candidate)
    candidate = undefined
  }
  for (const item of items) {
    if (item.kind !== 'event' || isSilent(item)) continue
    if (item.event.type === 'user_message') take()
    else if (isOfType(item, 'agent_message')) candidate = item.event.seq
  }
  if (!isActive) take()
  return answers
}

const isAnswer = (item: TimelineItem, answers: ReadonlySet<number>): boolean =>
  item.kind === 'event' && item.event.type === 'agent_message' && answers.has(item.event.seq)

const inParagraphs = (text: string): string => `\n\n${text.trim()}\n\n`

/** What was said with a question stands in the plan as well that the answer has led to. */
function saidInPlans(items: readonly TimelineItem[]): ReadonlySet<TimelineItem> {
  const said = new Set<TimelineItem>()
  let plan = ''
  for (const item of items.toReversed()) {
    if (item.kind !== 'event') continue
    const { type, text } = item.event
    if (type === 'user_message') plan = ''
    else if (type === 'plan') plan = inParagraphs(text)
    else if (type === 'agent_message' && plan.includes(inParagraphs(text))) said.add(item)
  }
  return said
}

/** Work that is told after the turn's answer belongs before it. */
function inOrder(
  items: readonly TimelineItem[],
  answers: ReadonlySet<number>,
): readonly TimelineItem[] {
  const ordered: TimelineItem[] = []
  const inPlans = saidInPlans(items)
  let answerAt: number | undefined
  for (const item of items) {
    if (isSilent(item) || inPlans.has(item)) continue
    if (item.kind === 'activity' && answerAt !== undefined) {
      ordered.splice(answerAt, 0, item)
      answerAt += 1
      continue
    }
    if (isOfType(item, 'user_message')) answerAt = undefined
    else if (isAnswer(item, answers)) answerAt = ordered.length
    ordered.push(item)
  }
  return ordered
}

const isVisible = (item: TimelineItem): boolean =>
  item.kind === 'event' || activitySteps(item.events).length > 0

const timeOf = (item: TimelineItem | undefined): number =>
  Date.parse((item?.kind === 'event' ? item.event : item?.events.at(-1))?.timestamp ?? '')

const lastDiffIn = (items: readonly TimelineItem[]): CodingEvent | undefined =>
  items
    .flatMap((item) => (item.kind === 'activity' ? item.events : []))
    .findLast(({ type, text }) => type === 'diff' && text !== '')

/** Folds away how the agent came to each final answer. */
export function groupTimelineTurns(
  items: readonly TimelineItem[],
  answers: ReadonlySet<number>,
): readonly TimelineEntry[] {
  const entries: TimelineEntry[] = []
  let run: TimelineItem[] = []
  let turnStart = Number.NaN
  for (const item of inOrder(items, answers)) {
    if (item.kind === 'event' && isAnswer(item, answers)) {
      const { id, event } = item
      const start = Number.isNaN(turnStart) ? timeOf(run[0]) : turnStart
      const duration = formatWorkedDuration(start, timeOf(item))
      if (run.some(isVisible)) {
        entries.push({ kind: 'worked', id, items: run, duration })
      } else entries.push(...run)
      entries.push({ kind: 'answer', id, event, diff: lastDiffIn(run) })
      run = []
    } else if (isOfType(item, 'user_message')) {
      entries.push(...run, item)
      run = []
      turnStart = timeOf(item)
    } else run.push(item)
  }
  return [...entries, ...run]
}
