/** What a stretch of the agent's work comes to, and what it does right now. */
import { recordsOf, textOf } from '../../../../../shared/json'
import { currentUiLocale, sharedTranslator } from '../../../../lib/i18n'
import { lastPart } from '../../../../lib/last-part'
import type { CodingEvent } from '../../../api/coding/records/events'
import type { CodingSession } from '../../../api/coding/records/session'
import { isStillAtWork, planStepsOf } from '../timeline/readers'
import { displayCommand, onlyActionOf } from './commands'
import {
  ACTIVITY_KIND_ORDER,
  activityKindsOf,
  isCompaction,
  isRunningStep,
  latestPerItem,
  type ActivityKind,
} from './kinds'
import { activityStep, reasoningHeadline } from './steps'

const t = sharedTranslator('code')

const phraseOf = (kind: ActivityKind, count: number): string =>
  kind === 'plan' || kind === 'compact'
    ? t(`activity.phrase.${kind}`)
    : t(`activity.phrase.${kind}`, { count })

function asSentence(phrases: readonly string[]): string {
  const locale = currentUiLocale()
  // ListFormat sets the commas and the "and" as the language wants them. Only the first letter is
  // then raised, by the rules of the same locale, since the phrases may hold names whose case
  // matters.
  const list = new Intl.ListFormat(locale, { type: 'conjunction' }).format(phrases)
  return list.charAt(0).toLocaleUpperCase(locale) + list.slice(1)
}

/** How often the events come back to a file that they have changed before. */
function countRepeats(events: readonly CodingEvent[]): number {
  const paths = events
    .flatMap(({ type, data }) => (type === 'file_change' ? recordsOf(data['changes']) : []))
    .map(({ path }) => textOf(path))
    .filter(Boolean)
  // Paths a, b, a make three entries but two distinct ones, so one repeat. Changes without a path
  // are left out beforehand, as they would otherwise pass for the same file.
  return paths.length - new Set(paths).size
}

function withoutWork(events: readonly CodingEvent[]): string {
  // A pending approval outranks thoughts, since it is what the person has to act on.
  if (events.some(({ type, phase }) => type === 'approval' && phase === 'pending')) {
    return t('activity.askedForApproval')
  }
  const hasThought = events.some(({ type }) => type === 'reasoning')
  return t(hasThought ? 'activity.thoughtItThrough' : 'activity.agentActivity')
}

/** "Edited 3 files, ran 2 commands, and updated the plan". */
export function activitySummary(events: readonly CodingEvent[]): string {
  // Each item is represented by its latest event, so a command that started and then completed
  // counts once. Items still running are dropped, and so are events that count as nothing, such as
  // reasoning.
  const done = latestPerItem(events)
    .filter((event) => !isRunningStep(event))
    .map((event) => ({ event, kinds: activityKindsOf(event) }))
    .filter(({ kinds }) => kinds.length > 0)
  const [only] = done
  // A single thing done is told by name rather than by number. Errors are excepted and go through
  // the counted phrases, and an edit of several files has several kinds and so does too.
  if (done.length === 1 && only?.kinds.length === 1 && only.event.type !== 'error') {
    const { verb, target } = activityStep(only.event)
    return [verb, target].filter(Boolean).join(' ')
  }
  const counts = new Map<ActivityKind, number>()
  for (const kind of done.flatMap(({ kinds }) => kinds)) {
    counts.set(kind, (counts.get(kind) ?? 0) + 1)
  }
  const edits = counts.get('edit')
  // Edits are counted per change, but the phrase is about files. Changes to a, b and a again count
  // as 3, less 1 repeat, which gives 2. The first change to a path is not a repeat, so the count
  // stays above zero.
  if (edits) counts.set('edit', edits - countRepeats(done.map(({ event }) => event)))
  // Walking the fixed order, not the map, keeps the phrases in the same sequence whatever happened
  // first. Kinds that didn't occur yield nothing.
  const phrases = ACTIVITY_KIND_ORDER.flatMap((kind) => {
    const count = counts.get(kind)
    return count ? [phraseOf(kind, count)] : []
  })
  return phrases.length > 0 ? asSentence(phrases) : withoutWork(events)
}

function liveToolLabel(event: CodingEvent): string {
  const tool = textOf(event.data['tool'])
  // Comes before the tool's name, so that compaction is not announced as a call.
  if (isCompaction(event)) return t('activity.live.compacting')
  if (tool) return t('activity.live.calling', { tool })
  return event.title
    ? t('activity.live.using', { tool: event.title })
    : t('activity.live.usingTool')
}

function liveCommandLabel(event: CodingEvent): string {
  const { type, name, path, query } = onlyActionOf(event)
  switch (type) {
    case 'read':
      return t('activity.live.reading', { name: name || lastPart(path) || t('activity.aFile') })
    case 'search':
      return query ? t('activity.live.searchingFor', { query }) : t('activity.live.searching')
    case 'listFiles':
      return t('activity.live.listing')
    default:
      return t('activity.live.running', { command: displayCommand(event) })
  }
}

/** What a step says while it goes on. */
export function liveActivityLabel(event: CodingEvent): string {
  if (event.type === 'tool') return liveToolLabel(event)
  if (event.type !== 'file_change') return liveCommandLabel(event)
  // A listed path is used only where it is the sole change, since one name would misrepresent
  // several. The event's own path goes before it and the title after it; if none gives a name, the
  // label speaks of files in general.
  const [only, ...others] = recordsOf(event.data['changes'])
  const listed = others.length === 0 ? textOf(only?.['path']) : ''
  const name = lastPart(textOf(event.data['path']) || listed || event.title)
  return name ? t('activity.live.editingFile', { name }) : t('activity.live.editingFiles')
}

/** @param events of the group that the agent is at, or none */
function runningActivityLabel(events: readonly CodingEvent[]): string {
  const last = events.at(-1)
  // Only an error at the very end counts: once another event follows, the work has moved on and
  // the error is no longer shown.
  if (last?.type === 'error') {
    return last.text.replaceAll('...', '…') || t('activity.live.reconnecting')
  }
  // Of the items still at work, this picks the one that was begun last, because latestPerItem
  // keeps the order of beginning. With nothing at work, the newest thought that yields a headline
  // is shown instead.
  const running = latestPerItem(events).findLast(isStillAtWork)
  if (running) return liveActivityLabel(running)
  const thought = events.findLast((event) => event.type === 'reasoning' && reasoningHeadline(event))
  return thought ? reasoningHeadline(thought) : t('activity.live.thinking')
}

export function runningLabel(
  { run_status: run, task_mode: mode }: Pick<CodingSession, 'run_status' | 'task_mode'>,
  events: readonly CodingEvent[],
): string {
  // The state of the run is tested first: before the run has begun, this holds for a plan as well.
  // The plan's own text shows only until its first event arrives.
  if (run === 'queued' || run === 'preparing') return t('timeline.preparingWorkspace')
  if (mode === 'plan' && events.length === 0) return t('timeline.preparingPlan')
  return runningActivityLabel(events)
}

/** "Step 3 of 4". Empty once nothing is left to do. */
export function planStepPosition(plan: CodingEvent | undefined): string {
  const steps = plan ? planStepsOf(plan) : []
  // The step in progress decides, else the first pending one. Completed, completed, in progress,
  // pending gives index 2, hence step 3 of 4. With neither, the index stays -1 and the text is
  // empty.
  const running = steps.findIndex(({ status }) => status === 'in_progress')
  const current = running < 0 ? steps.findIndex(({ status }) => status === 'pending') : running
  return current < 0 ? '' : t('activity.stepPosition', { step: current + 1, total: steps.length })
}
