/*
 * Builds the request that stores access to a custom service, and words its success or failure. The
 * address travels among the field values under a reserved name, and each function that goes
 * through the fields sets it apart. The error text is pieced together from a known reason or the
 * thrown message, the provider's status and its excerpt.
 */
import { isRecord, type JsonRecord, trimmed } from '../../../../shared/json'
import { formatSentences, sharedTranslator } from '../../../lib/i18n'
import { type DataVaultForm, type FieldValues, isBlank } from './form'

/** Connecting a service for which the agent has written the connector. */
const ADDRESS = '_api_address'

const texts = () => sharedTranslator('library')

export function customConnectBody(values: FieldValues, label: string): JsonRecord {
  const { [ADDRESS]: address, ...others } = values
  // Only filled text is sent: booleans and blanks are dropped, and what remains keeps its outer
  // spaces.
  const filled = Object.entries(others).filter(
    ([, value]) => typeof value === 'string' && !isBlank(value),
  )
  return {
    name: label,
    address: trimmed(address),
    values: Object.fromEntries(filled),
  }
}

export function customConnectSuccessText(
  { fields }: DataVaultForm,
  values: FieldValues,
  skipped: readonly string[],
): string {
  // A field counts as left out when it was skipped, even if a value is still there.
  const isLeftOut = (name: string) => skipped.includes(name) || isBlank(values[name])
  const hasOptional = fields.some(({ name, required }) => name !== ADDRESS && required === false)
  const secrets = fields.filter(({ secret }) => secret === true)
  // `every` is true for an empty list, so a form with an optional field and no secret ones is
  // unproven too.
  const isUnproven = hasOptional && secrets.every(({ name }) => isLeftOut(name))
  return texts()(`dataVault.customConnect.${isUnproven ? 'storedWithoutKey' : 'stored'}`)
}

const REASONS = [
  'public_check_failed',
  'check_not_protected',
  'authentication_failed',
  'provider_error',
  'check_path_not_found',
  'host_unresolved',
  'host_not_public',
  'address_refused',
  'timed_out',
  'unreachable',
] as const

/** As the API client throws it. */
interface Failure {
  readonly message?: string
  readonly code?: string | null
  readonly body?: JsonRecord | null
}

export function describeCustomConnectError({ message, code, body }: Failure): string {
  const detail = isRecord(body?.['detail']) ? body['detail'] : {}
  const { provider_status: status, excerpt } = detail
  const t = texts()
  // Only codes from the list may form a text key. Others fall back to the message, then to a
  // general sentence.
  const known = REASONS.find((reason) => reason === code)
  const pieces = [
    known
      ? t(`dataVault.customConnect.reasons.${known}`)
      : message || t('dataVault.customConnect.failed'),
    Number.isInteger(status) && t('dataVault.customConnect.answered', { status: String(status) }),
    code !== 'public_check_failed' &&
      typeof excerpt === 'string' &&
      !isBlank(excerpt) &&
      t('dataVault.customConnect.said', { excerpt }),
  ]
  return formatSentences(pieces)
}
