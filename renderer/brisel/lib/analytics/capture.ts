import type { JsonRecord } from '../../../../shared/json'
import {
  BUILD_SETTINGS,
  createAnalyticsClient,
  type AnalyticsClient,
  type CaptureOptions,
} from './client'
import type { AnalyticsEventName } from './event-names'

/** Made with the first event: most pages that are tried by themselves send none. */
let made: AnalyticsClient | null = null
const client = (): AnalyticsClient => (made ??= createAnalyticsClient(BUILD_SETTINGS))

/** Whether the event arrived. Never fails. */
export const captureEvent = async (
  event: AnalyticsEventName,
  properties?: JsonRecord,
  options?: CaptureOptions,
): Promise<boolean> => client().captureEvent(event, properties, options)

/** For those who do not ask whether it arrived. */
export const send = (event: AnalyticsEventName, properties?: JsonRecord): void =>
  void captureEvent(event, properties)

/** What is told once in the life of a page, by event, or by event and subject. */
const told = new Set<string>()

/** Whether this is the first time. */
export function firstInPage(key: string): boolean {
  const isFirst = !told.has(key)
  told.add(key)
  return isFirst
}

/** Forgets who is signed in. Call it when they have signed out. */
export function resetAnalytics(): void {
  client().reset()
  told.delete('code_view_opened')
  told.delete('compare_view_opened')
}
