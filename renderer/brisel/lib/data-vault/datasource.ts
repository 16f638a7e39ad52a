/*
 * Covers both ends of saving a database connection for an organisation. `buildDatavaultSaveBody`
 * checks the form values and shapes the request, throwing translated words at the first thing that
 * is wrong. `datasourceState` reads the answer into one of three states, and for a failure asks
 * `describeTlsFailure` for advice that fits the database and its TLS mode. Nothing is kept between
 * calls.
 */
import { type JsonRecord, textOf } from '../../../../shared/json'
import { formatSentences, type PlainTextKey, sharedTranslator } from '../../../lib/i18n'
import { connectorOf, type DataVaultForm, type FieldValues } from './form'

/** A database that an organisation's server connects to: what is sent, and what comes of it. */
const TLS_MODES: readonly string[] = ['system', 'custom_ca', 'encrypted', 'disabled', 'prefer']
const MAX_CA_BYTES = 65_536

/**
 * Takes the shared prefix off each known text key, so a path with no text behind it fails to
 * compile.
 */
type TextPath =
  PlainTextKey<'projects'> extends infer Key
    ? Key extends `messages.datasourceSubmission.${infer Rest}`
      ? Rest
      : never
    : never

const say = (path: TextPath): string =>
  sharedTranslator('projects')(`messages.datasourceSubmission.${path}`)

/** Throws with words for the person where something is missing. */
export function buildDatavaultSaveBody(
  form: DataVaultForm,
  method: string | null,
  values: FieldValues,
  name: string,
): JsonRecord {
  if (!name.trim()) throw new Error(say('errors.nameRequired'))
  const text = (field: string) => textOf(values[field]).trim()
  // The check may arrive as a boolean or as text, and a missing one counts as not ticked.
  const verifies = ['true', true].includes(values['tls_verify'] ?? '')
  // A mode chosen outright wins over the tick. With neither, the mode stays empty and the request
  // carries no `tls` at all.
  const mode = text('tls_mode') || (verifies ? 'system' : '')
  if (mode && !TLS_MODES.includes(mode)) throw new Error(say('errors.tlsModeRequired'))
  const ca = text('ca_pem')
  if (mode === 'custom_ca') {
    if (!ca) throw new Error(say('errors.caRequired'))
    // The limit is in bytes, so the text is encoded first: 32,769 times "ü" is 65,538 bytes and
    // too large, though far fewer characters.
    if (new TextEncoder().encode(ca).length > MAX_CA_BYTES) {
      throw new Error(say('errors.caTooLarge'))
    }
  }
  // "5432" becomes 5432 and a blank becomes null. Text that is no number gives NaN here, which the
  // request below also turns into null.
  const port = text('port') ? Number(text('port')) : null
  return {
    connector_id: connectorOf(form),
    method,
    name: name.trim(),
    input_mode: 'structured',
    host: text('host'),
    port: Number.isFinite(port) ? port : null,
    database: text('database'),
    ...(text('schema') && { schema: text('schema') }),
    username: text('username'),
    // Blanks can belong to it.
    password: textOf(values['password']),
    ...(mode && { tls: { mode, ca_pem: mode === 'custom_ca' ? ca : null } }),
  }
}

export interface DatasourceState {
  readonly kind: 'verified' | 'failed' | 'pending'
  readonly title: string
  readonly detail: string
  /** What the person can do about a failure. Empty where nobody knows. */
  readonly hint: string
}

export function datasourceState(answer: JsonRecord): DatasourceState {
  switch (answer['status']) {
    case 'verified':
      return { kind: 'verified', title: say('state.connected'), detail: '', hint: '' }
    case 'failed': {
      const detail = textOf(answer['validation_error'])
      return {
        kind: 'failed',
        title: say('state.failed'),
        detail,
        hint: describeTlsFailure(answer),
      }
    }
    // Any status other than the two above lands here, including a missing one.
    default: {
      const detail = say('state.pendingDetail')
      return { kind: 'pending', title: say('state.pending'), detail, hint: '' }
    }
  }
}

const HINTS: Readonly<Record<string, TextPath>> = {
  tls_failed: 'hints.tlsFailed',
  destination_forbidden: 'hints.destinationForbidden',
  authentication_failed: 'hints.authenticationFailed',
  insufficient_privileges: 'hints.insufficientPrivileges',
  connection_failed: 'hints.connectionFailed',
}

/** Why a server refused a login that was not safe enough, and how checks are turned on. */
const REFUSED_LOGIN: Readonly<Record<'mysql' | 'checkbox', Readonly<Record<string, TextPath>>>> = {
  mysql: {
    prefer: 'hints.tls.refusedLogin',
    disabled: 'hints.tls.refusedLogin',
    encrypted: 'hints.tls.refusedLoginOrHandshake',
  },
  checkbox: {
    prefer: 'hints.tls.refusedPgLogin',
    disabled: 'hints.tls.refusedPgLogin',
    encrypted: 'hints.tls.refusedPgLoginOrHandshake',
  },
}

export function describeTlsFailure(answer: JsonRecord): string {
  const code = textOf(answer['validation_code']) || textOf(answer['validationCode'])
  // The code comes from the answer, so only own keys count: "constructor" would otherwise find an
  // inherited function.
  const hint = Object.hasOwn(HINTS, code) ? HINTS[code] : undefined
  if (!hint) return ''
  if (code !== 'tls_failed') return say(hint)
  // Everything but `mysql` is treated as `checkbox`, also an answer that names no connector.
  const family = answer['connector_id'] === 'mysql' ? 'mysql' : 'checkbox'
  const mode = textOf(answer['tls_mode'])
  // Only `prefer`, `disabled` and `encrypted` have an entry. Other modes go on to the hints below.
  const refusal = Object.hasOwn(REFUSED_LOGIN[family], mode)
    ? REFUSED_LOGIN[family][mode]
    : undefined
  if (refusal) {
    // For `postgres` with `prefer` this gives three sentences, with `encrypted` only the first
    // two.
    return formatSentences([
      say(refusal),
      say(family === 'mysql' ? 'hints.tls.turnChecksOnMysql' : 'hints.tls.turnChecksOnCheckbox'),
      family === 'checkbox' && mode !== 'encrypted' ? say('hints.tls.pgScramFallback') : '',
    ])
  }
  if (family === 'checkbox') return say(hint)
  // Reached only for `mysql` in a mode without a refusal text, such as `system` or `custom_ca`.
  return say(
    mode === 'custom_ca'
      ? 'hints.tls.mysqlCustomCaMismatch'
      : 'hints.tls.mysqlUnverifiedCertificate',
  )
}
