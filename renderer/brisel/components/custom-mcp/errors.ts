/*
 * Turns a refusal's code and English reason into one sentence in the page's language. Codes listed
 * in MESSAGES have a fixed text; the rest are told through their reason.
 */
import type { CustomMcpRefusal } from '../../../../shared/ipc-records'
import type { PlainTextKey, Translate } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'

/**
 * Takes the part after 'customMcp.error.' from the library's text keys, so a value in MESSAGES
 * without a text does not compile.
 */
type ErrorName =
  PlainTextKey<'library'> extends infer Key
    ? Key extends `customMcp.error.${infer Name}`
      ? Name
      : never
    : never

/** The codes of everything between the page and the server, and what people are told of each. */
const MESSAGES: Readonly<Record<string, ErrorName>> = {
  invalid_url: 'invalidUrl',
  not_https: 'invalidUrl',
  not_public: 'notPublic',
  refused_address: 'notPublic',
  unresolved: 'unresolved',
  proxy_network: 'proxyNetwork',
  needs_client_id: 'needsClientId',
  timeout: 'timeout',
  unavailable: 'unavailable',
  keychain_unavailable: 'keychain',
  server_changed: 'serverChanged',
  token_rejected: 'tokenRejected',
  unreachable: 'unreachable',
  not_handed_over: 'notHandedOver',
  custom_connection_missing: 'missing',
  custom_connection_unreadable: 'unreadable',
}

export function describeCustomMcpError(
  t: Translate<'library'>,
  { code, reason: english = '' }: Pick<CustomMcpRefusal, 'code' | 'reason'>,
): string {
  // Falls back to the English words where readable yields nothing.
  const reason = readable(english) || english
  if (code === 'invalid_request') return t('customMcp.error.invalidRequest', { reason })
  if (code === 'grant_refused' || code === 'login_failed') {
    return t('customMcp.error.loginFailed', { reason })
  }
  // A listed code drops its reason. An unlisted one shows the reason or, failing that, the code:
  // 'odd' alone gives "Couldn't connect the server: odd".
  const name = MESSAGES[code]
  return name
    ? t(`customMcp.error.${name}`)
    : t('customMcp.error.generic', { reason: reason || code })
}
