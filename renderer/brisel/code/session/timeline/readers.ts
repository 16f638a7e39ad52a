/** What the payloads of events say. Whatever is missing or of another kind counts as not said. */
import { asList, asRecord, isRecord, textOf } from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import type { CodingEvent } from '../../../api/coding/records/events'
import { saidOf } from '../../../lib/records'

/** The agent has changed its list of steps, in contrast to a plan that it proposes. */
export const isPlanUpdate = ({ type, data }: CodingEvent): boolean =>
  type === 'plan' && Array.isArray(data['plan'])

export interface PlanStep {
  readonly step: string
  readonly status: 'completed' | 'in_progress' | 'pending'
}

const PLAN_STATES: ReadonlyMap<unknown, PlanStep['status']> = new Map([
  ['completed', 'completed'],
  ['inProgress', 'in_progress'],
  ['in_progress', 'in_progress'],
  ['running', 'in_progress'],
])

export function planStepsOf({ data: { plan } }: CodingEvent): readonly PlanStep[] {
  const entries = asList(plan)
  return entries.map((entry) => {
    const { step, status } = asRecord(entry)
    return {
      step: textOf(step) || sharedTranslator('code')('activity.planStep'),
      status: PLAN_STATES.get(status) ?? 'pending',
    }
  })
}

export function reasoningText({ text, data: { summary } }: CodingEvent): string {
  if (text || !Array.isArray(summary)) return text
  const parts: readonly unknown[] = summary
  return parts.map((part) => textOf(isRecord(part) ? part['text'] : part)).join('\n')
}

/** What the server tells people by itself. What they answered to a question stays in their own words. */
export const noticeText = ({ text, data }: CodingEvent): string =>
  data['command'] === 'answer' ? text : saidOf(text)

/** Tools whose work the timeline shows already: here, an echo of what the person wrote. */
const HIDDEN_TOOL_TYPES: ReadonlySet<unknown> = new Set(['userMessage'])

export const isHiddenToolItem = ({ type, data }: CodingEvent): boolean =>
  type === 'tool' && HIDDEN_TOOL_TYPES.has(data['type'])

const WORK: ReadonlySet<string> = new Set(['command', 'tool', 'file_change'])

/** The agent does something that has not ended yet. */
export const isStillAtWork = ({ type, phase }: CodingEvent): boolean =>
  WORK.has(type) && (phase === 'started' || phase === 'progress')

/** What the events of one piece of work have in common. */
export const itemKeyOf = ({ item_id: item, seq }: CodingEvent): string => item ?? `seq-${seq}`
