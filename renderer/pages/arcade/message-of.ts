import { sharedTranslator } from '../../lib/i18n'

/** What a failure says of itself, or else that there was one. */
export const messageOf = (
  error: unknown,
  otherwise = sharedTranslator('setup')('onboarding.errors.unexpected'),
): string => (error instanceof Error && error.message) || otherwise
