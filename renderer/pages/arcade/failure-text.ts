import { sharedTranslator } from '../../lib/i18n'
import { messageOf } from '../../lib/message-of'

/** What a failure says of itself, or else that there was one. */
export const failureText = (
  error: unknown,
  otherwise = sharedTranslator('setup')('onboarding.errors.unexpected'),
): string => messageOf(error, otherwise)
