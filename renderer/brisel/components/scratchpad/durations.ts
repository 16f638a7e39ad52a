import { formatTenths, sharedTranslator } from '../../../lib/i18n'
import type { TurnStep } from '../../lib/turn/types'

type Milliseconds = number | null | undefined

/** How long a step or a turn took, in whole seconds. Null where that is not known. */
export function formatStepDuration(ms: Milliseconds): string | null {
  if (typeof ms !== 'number' || !(ms >= 0)) return null
  const t = sharedTranslator('chat')
  const seconds = Math.floor(ms / 1000)
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return t('duration.seconds', { seconds })
  if (minutes < 60) return t('duration.minutesSeconds', { minutes, seconds: seconds % 60 })
  return t('duration.hoursMinutes', { hours: Math.floor(minutes / 60), minutes: minutes % 60 })
}

/** The same, finer for what took less than a minute. */
export function formatDurationMs(ms: Milliseconds): string | null {
  if (typeof ms !== 'number' || !Number.isFinite(ms) || ms < 0) return null
  const t = sharedTranslator('chat')
  if (ms < 1000) return t('duration.milliseconds', { ms: Math.round(ms) })
  if (ms < 60_000) return t('duration.seconds', { seconds: formatTenths(ms / 1000) })
  return formatStepDuration(ms)
}

const FOR_PERSON: ReadonlySet<string> = new Set(['AskUser', 'BrowserApproval', 'BrowserHandOver'])

/** For how long the person had the word meanwhile, which is no work of the agent. */
export const personsTime = (steps: readonly TurnStep[]): number =>
  steps.reduce(
    (sum, { badge, startedAt, completedAt }) =>
      FOR_PERSON.has(badge) && startedAt && completedAt ? sum + completedAt - startedAt : sum,
    0,
  )
