/**
 * Messages that a person writes while the agent works. Each is offered to the running turn, which
 * takes it in, or it waits in the queue until that turn has ended.
 */
import { asRecord } from '../../../../../shared/json'
import { isTemporaryId } from '../../../../lib/temporary-id'
import type { AddonDecider, MessageAttachment, QueuedMessage } from '../types'
import { idText, readDecider } from './steps'

export type AddonRefusal =
  | 'empty'
  | 'attachments'
  | 'no_conversation'
  | 'no_live_stream'
  | 'turn_ending'
export type AddonEligibility =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: AddonRefusal }

export interface AddonSituation {
  readonly conversationId: string | null | undefined
  readonly text: string
  readonly attachments: readonly MessageAttachment[]
  readonly hasLiveStream: boolean
  readonly isTurnEnding: boolean
}

/** Whether a message may be offered to the running turn at all. */
export function addonEligibility(situation: AddonSituation): AddonEligibility {
  const { conversationId, text, attachments, hasLiveStream, isTurnEnding } = situation
  if (text.trim() === '') return { ok: false, reason: 'empty' }
  if (attachments.length > 0) return { ok: false, reason: 'attachments' }
  if (!conversationId || isTemporaryId(conversationId)) {
    return { ok: false, reason: 'no_conversation' }
  }
  if (!hasLiveStream) return { ok: false, reason: 'no_live_stream' }
  return isTurnEnding ? { ok: false, reason: 'turn_ending' } : { ok: true }
}

/** Such a message asks for work on a document, which the running turn was not started for. */
export function holdsDocumentRequest({
  output,
  docContext,
}: Pick<QueuedMessage, 'output' | 'docContext'>): boolean {
  return Boolean(output || docContext?.request || docContext?.selection)
}

export type AddonResult =
  | { readonly action: 'added'; readonly addonId: string; readonly decidedBy: AddonDecider }
  /** Unclear: the server may have taken the message all the same. */
  | { readonly action: 'queue'; readonly reason: string; readonly unclear: boolean }

export function mapAddonResult(answer: unknown): AddonResult {
  const { status, addon_id: id, decided_by: by, reason } = asRecord(answer)
  const addonId = idText(id)
  if (status === 'added' && addonId !== null) {
    return { action: 'added', addonId, decidedBy: readDecider(by) ?? 'tavik' }
  }
  switch (status) {
    case 'queued':
      return { action: 'queue', reason: idText(reason) ?? 'tavik', unclear: false }
    case 'not_found':
    case 'unsupported':
      return { action: 'queue', reason: status, unclear: false }
    case 'timeout':
    case 'error':
      return { action: 'queue', reason: status, unclear: true }
    default:
      return { action: 'queue', reason: 'unknown', unclear: true }
  }
}
