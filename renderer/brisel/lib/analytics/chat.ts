/** Turns, messages into a running turn, what is proposed after it, and features that it lacked. */
import { desktopDownloadLink } from '../../../lib/hosted/hosted-links'
import { isTemporaryId } from '../../../lib/temporary-id'
import { firstInPage, send } from './capture'

type Text = string | null | undefined

export interface TurnFailure {
  readonly code?: Text
  readonly model?: Text
  readonly provider_label?: Text
  readonly request_id?: Text
}

export const trackChatTurnFailed = (conversationId: Text, error?: TurnFailure | null): void =>
  send('chat_turn_failed', {
    ...(conversationId && !isTemporaryId(conversationId) && { conversation_id: conversationId }),
    code: error?.code || 'unknown',
    ...(error?.model && { model: error.model }),
    ...(error?.provider_label && { provider_label: error.provider_label }),
    ...(error?.request_id && { request_id: error.request_id }),
  })

export const ADDON_QUEUE_REASONS = [
  'empty',
  'attachments',
  'no_conversation',
  'no_live_stream',
  'turn_ending',
  'not_found',
  'unsupported',
  'timeout',
  'error',
  'returned',
  'tavik',
  'next_task',
  'low_confidence',
  'new_request',
  'tavik_off',
  'tavik_error',
  'tavik_timeout',
  'too_many',
  'too_large',
  'rate_limited',
  'busy',
  'internal',
  'redis_error',
  'pod_timeout',
] as const
const ADDON_OUTCOMES = ['added', 'withdrawn', 'already_read', ...ADDON_QUEUE_REASONS] as const

const knownOr = (known: readonly string[], value: Text): string =>
  value && known.includes(value) ? value : 'unknown'
const decider = (decidedBy: Text): string => (decidedBy === 'user' ? 'user' : 'tavik')

export const trackAddonAdded = (decidedBy?: Text, via?: Text): void =>
  send('addon_added', {
    decided_by: decider(decidedBy),
    via: via === 'queue' ? 'queue' : 'send',
  })

export const trackAddonQueued = (reason?: Text): void =>
  send('addon_queued', { reason: knownOr(ADDON_QUEUE_REASONS, reason) })

export const trackAddonOverridden = (direction?: Text, outcome?: Text, decidedBy?: Text): void =>
  send('addon_overridden', {
    direction: direction === 'to_task' ? 'to_task' : 'to_queue',
    outcome: knownOr(ADDON_OUTCOMES, outcome),
    ...(decidedBy && { decided_by: decider(decidedBy) }),
  })

/** @param key names the result under which they stand */
export function trackNextStepsShown(key: Text, resultKind: Text, steps: readonly string[]): void {
  if (!key || steps.length === 0 || !firstInPage(`next_steps_shown ${key}`)) return
  send('next_steps_shown', { result_kind: resultKind || 'other', steps })
}

export const trackNextStepClicked = (step?: Text, resultKind?: Text, position?: number): void =>
  send('next_step_clicked', {
    step: step || 'unknown',
    result_kind: resultKind || 'other',
    position: Number.isInteger(position) ? position : null,
  })

const OFFER_SOURCES: ReadonlyMap<Text, string> = new Map([
  ['code_mode', 'brisel-web-code'],
  ['local_folder', 'brisel-web-folder'],
  ['connector', 'brisel-web-connector'],
])
const offerSource = (feature: Text): string => OFFER_SOURCES.get(feature) ?? 'brisel-web'

/** Leads from a feature that a web page lacks to the app that has it. */
export const desktopDownloadUrl = (feature?: Text): string =>
  desktopDownloadLink(offerSource(feature))

const offer = (feature: Text, entry: Text, connectorId: Text) => ({
  feature: feature || 'unknown',
  entry: entry || 'unknown',
  ...(connectorId && { connector_id: connectorId }),
})

export const trackDesktopOfferShown = (
  feature?: Text,
  entry?: Text,
  connectorId?: Text,
  kind: Text = 'download',
): void => send('desktop_offer_shown', { ...offer(feature, entry, connectorId), offer: kind })

export const trackDesktopOfferDownloadClicked = (
  feature?: Text,
  entry?: Text,
  connectorId?: Text,
): void =>
  send('desktop_offer_download_clicked', {
    ...offer(feature, entry, connectorId),
    from: offerSource(feature),
  })
