import { HOSTED_PROVIDER } from '../../../shared/hosted/hosted-provider'
import { asRecord, type JsonRecord, recordsOf } from '../../../shared/json'
import { isQuorlBaseUrl } from '../../../shared/hosted/quorl-endpoint'
import { providerVariables } from '../../../shared/model-providers'

/** What a sign-in changes of an account's settings. Never a credential: those are handed over. */

/** These lead to a model server of the person's own. */
const KEPT_KEYS = ['VEKKO_OPENAI_API_KEY', 'VEKKO_OPENAI_BASE_URL']
/** Keys that older sign-ins, or a provider before this one, left behind. */
const QUORL_KEYS = providerVariables()
  .map(([name]) => name)
  .filter((name) => !KEPT_KEYS.includes(name))
const PROVIDER_KEYS = ['VEKKO_PLANNING_PROVIDER', 'VEKKO_CODING_PROVIDER']

function valueIn(env: string, key: string): string {
  const line = env.split('\n').find((candidate) => candidate.startsWith(`${key}=`))
  return line?.slice(key.length + 1).trim() ?? ''
}

/** Whether the person's models come from a server of their own, which a sign-in must not replace. */
export function runsOwnEndpoint(env: string, quorlHost: string): boolean {
  const base = valueIn(env, 'VEKKO_OPENAI_BASE_URL')
  return (
    base !== '' &&
    !isQuorlBaseUrl(base, valueIn(env, 'VEKKO_QUORL_URL')) &&
    !isQuorlBaseUrl(base, quorlHost)
  )
}

export function buildQuorlEnvContent(env: string, host: string): string {
  const keepsProvider = runsOwnEndpoint(env, host)
  const replaced = keepsProvider ? QUORL_KEYS : [...QUORL_KEYS, ...PROVIDER_KEYS]
  const kept = env
    .split('\n')
    .filter((line) => line !== '' && !replaced.some((key) => line.startsWith(`${key}=`)))
  const providers = keepsProvider ? [] : PROVIDER_KEYS.map((key) => `${key}=${HOSTED_PROVIDER}`)
  const added = ['VEKKO_QUORL_ENABLED=true', `VEKKO_QUORL_URL=${host}`, ...providers]
  return `${[...kept, ...added].join('\n')}\n`
}

/** The account's state with the hosted service as its only provider. */
export function withHostedProvider(state: JsonRecord): JsonRecord {
  const preferences = asRecord(state['preferences'])
  const { providers } = preferences
  const known = recordsOf(providers)
  const entry = known.find(({ type }) => type === HOSTED_PROVIDER) ?? { type: HOSTED_PROVIDER }
  const next = { ...preferences, providers: [{ ...entry, isDefault: true }] }
  return { ...state, preferences: next }
}

/** What the running server is told, in this order. */
export const quorlSignInSettingWrites = (
  host: string,
  keepProvider: boolean,
): readonly (readonly [key: string, value: string])[] => [
  ['quorl_url', host],
  ...(keepProvider
    ? []
    : ['planning_provider', 'coding_provider', 'router_provider'].map(
        (key) => [key, 'quorl_cloud'] as const,
      )),
]
