/** What happens once on a browser, told once, and again until it arrives. */
import type { JsonRecord } from '../../../../shared/json'
import { readStored, writeStored } from '../../../lib/storage'
import { host } from '../../../platform/host'
import { captureEvent } from './capture'
import type { AnalyticsEventName } from './event-names'

function onceOnBrowser(
  event: AnalyticsEventName,
  flag: string,
): (properties?: JsonRecord) => Promise<void> {
  let running: Promise<void> | null = null
  const tell = async (properties?: JsonRecord): Promise<void> => {
    // Where it cannot be noted, it is told again.
    if (await captureEvent(event, properties)) writeStored(flag, '1')
  }
  return async (properties) => {
    if (readStored(flag) === '1') return
    running ??= tell(properties).finally(() => {
      running = null
    })
    await running
  }
}

export const trackFirstQuery = onceOnBrowser('first_query', 'zqt_first_query_sent')

const tellFirstResponse = onceOnBrowser('first_response', 'zqt_first_response_tracked')
export const trackFirstResponse = (outcome: string, reason?: string | null): Promise<void> =>
  tellFirstResponse(
    outcome === 'success' ? { outcome } : { outcome: 'error', reason: reason || 'unknown' },
  )

export interface FirstResponse {
  readonly outcome: 'success' | 'error'
  readonly reason?: string
}

export interface TurnEnd {
  readonly failed?: boolean
  /** Not one that was stopped. */
  readonly completed?: boolean
  readonly code?: string | null
  /** There was no model to answer. */
  readonly isConfigError?: boolean
}

/** Null for a turn that says nothing, as one that was stopped. */
export function firstResponseOutcome({
  failed = false,
  completed = false,
  code,
  isConfigError = false,
}: TurnEnd): FirstResponse | null {
  const unconfigured = isConfigError ? 'config_required' : ''
  if (failed) return { outcome: 'error', reason: code || unconfigured || 'unknown' }
  if (!completed) return null
  return unconfigured ? { outcome: 'error', reason: unconfigured } : { outcome: 'success' }
}

/** Tells how the first turn on this browser went, when it has ended. */
export function trackFirstOutcome(end: TurnEnd): void {
  const first = firstResponseOutcome(end)
  if (first) void trackFirstResponse(first.outcome, first.reason)
}

const INSTALLED_FLAG = 'brisel_app_installed_tracked'
const tellInstalled = onceOnBrowser('app_installed', INSTALLED_FLAG)

export async function trackAppInstalled(): Promise<void> {
  if (!host.isDesktop) return
  try {
    // An installation that cannot be noted would be counted at each start.
    localStorage.getItem(INSTALLED_FLAG)
  } catch {
    return
  }
  await tellInstalled()
}
