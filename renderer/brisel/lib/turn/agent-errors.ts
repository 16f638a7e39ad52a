/** What people read when the agent could not do its work. */
import type { JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'

const SETUP_ERROR =
  /Configure VEKKO_|Could not resolve authentication method|Expected one of api_key, auth_token, or credentials/i

/** No model provider is connected, or its key is missing: a person can mend that in the settings. */
export const isProviderSetupError = (
  message: unknown,
  details?: { readonly code?: unknown } | null,
): boolean =>
  details?.code === 'config_required' || (typeof message === 'string' && SETUP_ERROR.test(message))

/** The provider's library says it in two sentences, or in one of them. */
const SETUP_ANSWER =
  /^(?:\w*error: *)?["'`]?(?:Configure VEKKO_[^\n]{0,160}|Could not resolve authentication method(?:\. Expected [^\n]{0,300})?|Expected one of api_key, auth_token, or credentials[^\n]{0,200}?)\.?["'`]?$/i

/** An answer that is nothing but that error. One that speaks of it is somebody's answer. */
export const isProviderSetupAnswer = (answer: string): boolean => SETUP_ANSWER.test(answer.trim())

export function agentErrorText(message: unknown, details?: JsonRecord | null): string {
  const t = sharedTranslator('projects')
  if (isProviderSetupError(message, details)) {
    return t(`messages.vekkoErrors.${mobileTextKey('noProvider')}`)
  }
  return (typeof message === 'string' && message) || t('messages.vekkoErrors.couldNotComplete')
}

// The phone shell shows no actions that it cannot carry out.

export const canShowActions = (): boolean => !host.isMobileShell

export const mobileTextKey = <Key extends string>(key: Key): Key | `${Key}Mobile` =>
  host.isMobileShell ? `${key}Mobile` : key

export const actionsUnlessMobile = <Action>(
  actions: readonly Action[] | null | undefined,
): readonly Action[] => (canShowActions() ? [...(actions ?? [])] : [])
