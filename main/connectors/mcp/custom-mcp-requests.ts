import { isRecord, trimmed } from '../../../shared/json'

/** What the page may ask for. It is only claimed to fit, so each field is looked at. */
const MAX_LABEL = 128
const MAX_URL = 2048
const MAX_CLIENT_FIELD = 512
const MAX_HOSTS = 4
/** The longest name, with a port. */
const MAX_HOST = 260
const MAX_TOOLS = 500
const MAX_TOOL_NAME = 128

export interface CustomMcpConnectRequest {
  readonly label: string
  readonly url: string
  readonly clientId?: string
  readonly clientSecret?: string
  readonly confirmedLoginHosts?: readonly string[]
}

/** The request, or why it is none. */
export function parseConnectRequest(options: unknown): CustomMcpConnectRequest | string {
  if (!isRecord(options)) return 'A label and a URL are required.'
  const { label: given, url } = options
  const label = trimmed(given)
  if (label === '' || label.length > MAX_LABEL) return 'The label must be 1 to 128 characters.'
  if (typeof url !== 'string' || url.trim() === '' || url.length > MAX_URL) {
    return 'A server URL is required.'
  }
  const clientId = clientField(options['clientId'])
  const clientSecret = clientField(options['clientSecret'])
  const hosts = confirmedHosts(options['confirmedLoginHosts'])
  if (clientId === 'invalid' || clientSecret === 'invalid')
    return 'The client fields are not valid.'
  if (hosts === 'invalid') return INVALID_HOSTS
  if (clientSecret.value && !clientId.value) return 'A client secret needs a client ID.'
  return {
    label,
    url: url.trim(),
    ...(clientId.value && { clientId: clientId.value }),
    ...(clientSecret.value && { clientSecret: clientSecret.value }),
    ...(hosts && { confirmedLoginHosts: hosts }),
  }
}

function clientField(value: unknown): { readonly value?: string } | 'invalid' {
  if (value === undefined || value === null || value === '') return {}
  return typeof value === 'string' && value.length <= MAX_CLIENT_FIELD ? { value } : 'invalid'
}

export const INVALID_HOSTS = 'The confirmed login hosts are not valid.'

/** The hosts that a person agreed to send a login to. None given confirms none. */
export function confirmedHosts(value: unknown): readonly string[] | undefined | 'invalid' {
  if (value === undefined || value === null) return undefined
  const isHost = (host: unknown): host is string =>
    typeof host === 'string' && host !== '' && host.length <= MAX_HOST
  return Array.isArray(value) && value.length <= MAX_HOSTS && value.every(isHost)
    ? value
    : 'invalid'
}

/** Counted as the local server counts: one for a letter, whatever it takes to write it. */
export const isToolName = (name: unknown): name is string =>
  typeof name === 'string' && name !== '' && Array.from(name).length <= MAX_TOOL_NAME

/** Each name once, or null for what is no list of them. */
export const toolNames = (value: unknown): readonly string[] | null =>
  Array.isArray(value) && value.length <= MAX_TOOLS && value.every(isToolName)
    ? [...new Set(value)]
    : null
