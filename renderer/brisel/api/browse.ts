import type { JsonRecord } from '../../../shared/json'
import { SHORT_REQUEST_TIMEOUT_MS, apiRecord, hostedRecord, sending } from './core'

export const fetchBrowseStatus = ({
  timeoutMs,
}: { readonly timeoutMs?: number } = {}): Promise<JsonRecord> =>
  apiRecord('/browse/status', { timeoutMs })

export interface ClientHints {
  readonly timezone?: string
  readonly locale?: string
}

/** What sites may know of where the person is. */
export const browserClientHints = (): ClientHints => ({
  timezone: Intl.DateTimeFormat().resolvedOptions().timeZone || undefined,
  locale: navigator.language || undefined,
})

/** The browsers run at the hosted service, which must know who asks. */
const post = (path: string, body: object, timeoutMs?: number): Promise<JsonRecord> =>
  hostedRecord(`/browse/${path}`, { ...sending('POST', body), timeoutMs })

/** Warms a browser up for the next task. */
export const provisionBrowser = () => post('provision', browserClientHints())

export const openBrowserAt = (conversationId: string, url: string | null) =>
  post('open', { conversation_id: conversationId, url })

const MOST_TASKS_ASKED = 100

export const fetchTaskBrowsers = (conversationIds: readonly string[]) =>
  post('browsers', { conversation_ids: conversationIds.slice(0, MOST_TASKS_ASKED) })

export const switchTaskTab = (conversationId: string, tabId: string) =>
  post('tabs/switch', { conversation_id: conversationId, tab_id: tabId })

/** @param options `park` keeps the page, so that it can be opened again */
export const closeTaskTab = (conversationId: string, tabId: string, { park = true } = {}) =>
  post('tabs/close', { conversation_id: conversationId, tab_id: tabId, park })

export const closeTaskBrowser = (conversationId: string) =>
  post('close', { conversation_id: conversationId })

/** Lets the agent do the step that it waits with. */
export const approveBrowserStep = (sessionId: string, pendingId: string) =>
  post('approve', { session_id: sessionId, pending_id: pendingId })

export const declineBrowserStep = (sessionId: string, pendingId: string) => {
  const step = { session_id: sessionId, pending_id: pendingId }
  return post('decline', step, SHORT_REQUEST_TIMEOUT_MS)
}

export const signOutOfBrowserSites = () => hostedRecord('/browse/logins', { method: 'DELETE' })

/** Answers with the address at which a frame can show a browser. */
export const embedBrowser = (sessionId: string) => post('embed', { session_id: sessionId })
