import { asText } from '../../shared/json'
import { diagnostic } from '../../shared/diagnostics'
import type { ConfiguredCheck } from '../../shared/ipc-records'
import {
  MODEL_PROVIDERS,
  PROVIDER_IDS,
  type ProviderId,
  providerTypeOf,
} from '../../shared/model-providers'
import { isSignOutRoutingActive } from './hosted/sign-out-routing'
import { getRefreshToken } from './token-store'
import { ensureSidecarOnCurrentAccountRoot } from '../server/server-accounts'
import { getServerOrigin, isServerRunning } from '../server/server-state'
import { bootServer } from '../server/boot-gate'
import type { Dotenv } from '../home/brisel-home'
import { homeSettings } from '../home/home-settings'

const NOT_CONFIGURED: ConfiguredCheck = { configured: false, provider: '' }
const HEALTH_TIMEOUT_MS = 3000

const HOSTED = 'quorl_cloud' satisfies ProviderId

/** Which kept key speaks for which provider, the hosted one first. */
const KEYS = PROVIDER_IDS.flatMap((provider) => {
  const { variables, keySetting } = MODEL_PROVIDERS[provider]
  const kept = Object.entries(variables).filter(([, setting]) => setting === keySetting)
  return kept.map(([key]) => ({ key, provider }))
})

/** Whether a task could be given now: the server's word, or the kept keys while it cannot say. */
export async function checkConfigured(): Promise<ConfiguredCheck> {
  if (homeSettings().get('VEKKO_TERMS_CONSENT') !== 'true' || isSignOutRoutingActive()) {
    return NOT_CONFIGURED
  }
  const told = await serverConfigured()
  if (told) return awaitsCredential(told) ? { ...told, configured: true } : told
  const kept = homeSettings()
  const provider = KEYS.find(({ key }) => kept.get(key))?.provider ?? chosenIn(kept)
  if (provider) return { configured: true, provider }
  // Who is signed in belongs to their tasks, where they learn what keeps the server from running.
  return getRefreshToken() === null ? NOT_CONFIGURED : { configured: true, provider: HOSTED }
}

/** The server takes keys out of the file that were replaced in the settings, which only it can read. */
function chosenIn(kept: Dotenv): ProviderId | undefined {
  const chosen = kept.get('VEKKO_PLANNING_PROVIDER')
  return PROVIDER_IDS.find((id) => id !== HOSTED && providerTypeOf(id) === chosen)
}

/**
 * A hosted service that is out of reach ends no session: its credential comes later, and until then
 * people find their tasks instead of the first run.
 */
const awaitsCredential = ({ configured, quorlRuntimeCredentialRequired }: ConfiguredCheck) =>
  !configured && quorlRuntimeCredentialRequired === true && getRefreshToken() !== null

async function serverConfigured(): Promise<ConfiguredCheck | null> {
  await bootServer.settled
  if (!isServerRunning() || !(await ensureSidecarOnCurrentAccountRoot())) return null
  try {
    const response = await fetch(`${getServerOrigin()}/api/v1/health/`, {
      signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
    })
    if (!response.ok) return unclear('health_returned_http', { status: response.status })
    return readConfigured((await response.json()) as Readonly<Record<string, unknown>>)
  } catch (error) {
    return unclear('could_not_reach_server_health', error)
  }
}

export function readConfigured(health: Readonly<Record<string, unknown>>): ConfiguredCheck | null {
  const { config_ready: ready, provider, quorl_runtime_credential_required: required } = health
  if (typeof ready !== 'boolean') return unclear('health_had_no_config_ready')
  return {
    configured: ready,
    provider: asText(provider),
    ...(typeof required === 'boolean' ? { quorlRuntimeCredentialRequired: required } : {}),
  }
}

function unclear(what: string, detail?: unknown): null {
  diagnostic('main.app', 'WARNING', `checkconfigured_${what}_falling_back_to_env`, detail)
  return null
}
