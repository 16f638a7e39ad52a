/*
 * Turns a failed load into one text: first by status, then by signs of a broken connection, then
 * by the error's message or a fallback.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'

/**
 * Browsers word a failed fetch differently; these are the beginnings of their messages.
 */
const UNREACHABLE = /^(?:failed to fetch|load failed|networkerror)/i

/**
 * A status that is no number becomes 0, which counts as none.
 */
const statusOf = (error: unknown): number =>
  typeof error === 'object' && error !== null && 'status' in error ? Number(error.status) || 0 : 0

/** Why something could not be loaded, in words that help. */
export function previewLoadErrorText(error: unknown, fallback?: string): string {
  const t = sharedTranslator('artifacts')
  const message = messageOf(error)
  const status = statusOf(error)
  if (status === 401) return t('previewUtils.sessionExpired')
  if (status === 403) return t('previewUtils.noAccess')
  if (status) {
    if (!message) return t('previewUtils.loadFailedStatus', { status })
    // "Could not load file (404)" already names its status and stays as it is.
    return message.includes(`(${status})`) ? message : `${message} (HTTP ${status})`
  }
  if (error instanceof TypeError || UNREACHABLE.test(message)) {
    return t('previewUtils.transportFailure')
  }
  return message || fallback || t('previewUtils.loadFailed')
}
