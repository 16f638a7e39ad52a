import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'

const nameOf = (error: unknown): string => (error instanceof Error ? error.name : '')

/** The person has none, or does not let anybody hear it. */
export const lacksMicrophone = (error: unknown): boolean =>
  ['NotAllowedError', 'NotFoundError'].includes(nameOf(error))

/** Why nobody can speak here, in words for people. */
export function openingError(error: unknown): string {
  const t = sharedTranslator('chat')
  const name = nameOf(error)
  if (name === 'NotAllowedError') return t('voiceCall.allowMicrophone')
  if (name === 'NotFoundError') return t('voiceCall.noMicrophone')
  // The page's own words for a browser that lacks something.
  const message = name === 'TypeError' ? '' : messageOf(error)
  return message || t('voiceCall.couldNotStart')
}
