import { isRecord, type JsonRecord } from '../../../../shared/json'
import { type DataVaultForm, type FieldValues, isBlank } from './form'

/** Connecting a service for which the agent has written the connector. */
const ADDRESS = '_api_address'

export function customConnectBody(values: FieldValues, label: string): JsonRecord {
  const { [ADDRESS]: address, ...others } = values
  const filled = Object.entries(others).filter(
    ([, value]) => typeof value === 'string' && !isBlank(value),
  )
  return {
    name: label,
    address: typeof address === 'string' ? address.trim() : '',
    values: Object.fromEntries(filled),
  }
}

export function customConnectSuccessText(
  { fields }: DataVaultForm,
  values: FieldValues,
  skipped: readonly string[],
): string {
  const isLeftOut = (name: string) => skipped.includes(name) || isBlank(values[name])
  const hasOptional = fields.some(({ name, required }) => name !== ADDRESS && required === false)
  const secrets = fields.filter(({ secret }) => secret === true)
  return hasOptional && secrets.every(({ name }) => isLeftOut(name))
    ? 'The check passed and the connection is stored. With no key, the check proved only that the API answers, not that a key works. You can see it in Connect Apps and Data.'
    : 'The check passed and your credentials are stored. You can see them in Connect Apps and Data.'
}

const REASONS: Readonly<Record<string, string>> = {
  public_check_failed:
    'The public check path did not answer, and no key was sent. Check the address, or connect with a key.',
  check_not_protected:
    'The check answered without your key, so it cannot prove the key works. Ask Vekko to build the connector again with an endpoint that needs the key.',
  authentication_failed: 'The provider refused these credentials.',
  provider_error: 'The provider answered with an error.',
  check_path_not_found:
    "The provider has no such path. The connector's paths may be missing a version such as /v2; ask Vekko to build the connector again.",
  host_unresolved: 'That address could not be found.',
  host_not_public: 'That address is not on the public internet.',
  address_refused: 'That address cannot be used.',
  timed_out: 'The provider did not answer in time.',
  unreachable: 'The provider could not be reached.',
}

/** As the API client throws it. */
interface Failure {
  readonly message?: string
  readonly code?: string | null
  readonly body?: JsonRecord | null
}

export function describeCustomConnectError({ message, code, body }: Failure): string {
  const detail = isRecord(body?.['detail']) ? body['detail'] : {}
  const { provider_status: status, excerpt } = detail
  const known = code && Object.hasOwn(REASONS, code) ? REASONS[code] : undefined
  const pieces = [
    known ?? (message || 'Could not connect.'),
    Number.isInteger(status) && `The provider answered ${String(status)}.`,
    code !== 'public_check_failed' &&
      typeof excerpt === 'string' &&
      !isBlank(excerpt) &&
      `It said: ${excerpt}`,
  ]
  return pieces.filter(Boolean).join(' ')
}
