import { BUILD_HOSTED_DOMAIN, BUILD_QUORL_API_URL } from '../../shared/build-channel.gen'
import { type BuildKind, CHANNELS } from '../../shared/updates/channels'
import { hostedServiceUrl, isHostedName } from '../../shared/hosted/hosted-services'
import { buildKind } from './brisel-home'

/**
 * Every address of the hosted service comes from one origin, so that no override can point sign-in
 * and models at different environments.
 */
export function resolveApiHost(override: string, built: string, kind: BuildKind): string {
  const chosen = [override, built].find((value) => value.trim() !== '') ?? CHANNELS[kind].apiHost
  const text = chosen.trim()
  return URL.canParse(text) ? new URL(text).origin : text.replace(/\/+$/, '')
}

const LABEL = new RegExp(
  `^https?://api[.-][a-z0-9-]*?\\.?([a-z0-9-]+)\\.${BUILD_HOSTED_DOMAIN.replaceAll('.', '\\.')}`,
  'i',
)

/** "staging" or "dev"; empty for production. */
export const envSlugOf = (apiHost: string): string => LABEL.exec(apiHost)?.[1] ?? ''

export const QUORL_API_HOST = resolveApiHost(
  process.env.QUORL_API_HOST ?? '',
  BUILD_QUORL_API_URL,
  buildKind(),
)
export const QUORL_AUTH_HOST = hostedServiceUrl('auth', QUORL_API_HOST)
export const QUORL_CONSOLE_HOST = hostedServiceUrl('console', QUORL_API_HOST)
/** The identity server, and the service that knows what an account may do. */
export const QUORL_KEYCLOAK_BASE = `${QUORL_AUTH_HOST}/auth`
export const QUORL_AUTH_SERVICE_URL = `${QUORL_AUTH_HOST}/v1`
export const QUORL_ENV_SLUG = envSlugOf(QUORL_API_HOST)

/** Free for every account: a paid model refused to an empty wallet reads like a bad key. */
export const QUORL_PROBE_MODEL = 'verdile/free'
/** Keeps checks out of the person's list of requests. */
export const QUORL_REQUEST_KIND_HEADER = 'X-Quorl-Request-Kind'
export const QUORL_REQUEST_KIND_PROBE = 'probe'

/** Judged by the parsed host name alone: an address may carry the domain anywhere else. */
export function isQuorlHost(url: string): boolean {
  const text = url.trim()
  const address = text.includes('//') ? text : `https://${text}`
  if (text === '' || !URL.canParse(address)) return false
  return isHostedName(new URL(address).hostname)
}
