/**
 * Gives the local server what was chosen in the first run, as lines of KEY=VALUE. The same lines
 * stand in the settings file, which a server reads that is not installed yet.
 */
import { pause } from './pause'
import { diagnostic } from '../../shared/diagnostics'
import { ENV_MODEL_KEYS, ENV_SETTING_KEYS } from '../../shared/env-settings'
import { quorlServesOpenAiCompatible } from '../../shared/hosted/quorl-endpoint'
import { host } from '../platform/host'
import { BASE, fetchFromServer } from './local-server'

const SCOPE = 'renderer.lib.syncSettings'

type Lines = readonly string[]

function readLines(lines: Lines): readonly (readonly [key: string, value: string])[] {
  return lines.flatMap((line) => {
    const at = line.indexOf('=')
    return at > 0 ? [[line.slice(0, at), line.slice(at + 1)] as const] : []
  })
}

/** The status of the answer, or null where none came. */
async function store(key: string, value: string): Promise<number | null> {
  const request = {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ value }),
  }
  const url = `${BASE}/settings/${encodeURIComponent(key)}`
  const response = await fetchFromServer(url, request).catch(() => null)
  return response?.status ?? null
}

const isStored = (status: number | null): boolean =>
  status !== null && status >= 200 && status < 300

/** A desktop keeps the hosted key itself. Only where nobody else can hold it the server does. */
async function storeHostedKey(key: string, value: string): Promise<boolean> {
  const handOff = value ? await host.verdileSetUserKey(value).catch(() => FAILED) : null
  return handOff?.supported ? handOff.ok : isStored(await store(key, value))
}
const FAILED = { ok: false, supported: true }

/** Whether all providers and keys were stored. One that fails does not keep the others back. */
export async function syncProviderSettings(lines: Lines): Promise<boolean> {
  const values = new Map(readLines(lines))
  const isHosted =
    Boolean(values.get('VEKKO_QUORL_API_KEY')) &&
    quorlServesOpenAiCompatible({
      baseUrl: values.get('VEKKO_OPENAI_BASE_URL'),
      quorlUrl: values.get('VEKKO_QUORL_URL'),
      openAiApiKey: values.get('VEKKO_OPENAI_API_KEY'),
    })
  const providerId = (value: string) =>
    isHosted && value === 'openai-compatible' ? 'quorl_cloud' : value.replaceAll('-', '_')

  let isComplete = true
  for (const [name, value] of values) {
    const key = ENV_SETTING_KEYS.get(name)
    if (key === undefined) continue
    const isDone =
      key === 'quorl_api_key'
        ? await storeHostedKey(key, value)
        : isStored(await store(key, key.endsWith('_provider') ? providerId(value) : value))
    isComplete &&= isDone
  }
  return isComplete
}

/** Whether all models reached the server. One that it refuses can be chosen again later. */
export async function syncModelSettings(lines: Lines): Promise<boolean> {
  let isComplete = true
  for (const [name, value] of readLines(lines)) {
    const key = ENV_MODEL_KEYS.get(name)
    if (key === undefined || value === '') continue
    const status = await store(key, value)
    if (status === 400 || status === 422) {
      diagnostic(SCOPE, 'WARNING', 'setting_value_refused', { setting_key: key, status })
    } else isComplete &&= isStored(status)
  }
  return isComplete
}

export async function replayModelSettings(
  lines: Lines,
  tries = 3,
  firstDelayMs = 500,
): Promise<boolean> {
  for (let run = 0; ; run += 1) {
    if (await syncModelSettings(lines)) return true
    if (run + 1 >= tries) return false
    await pause(firstDelayMs * 2 ** run)
  }
}

/** The lines that choose the models of the agent itself. */
export const pickRoleModelLines = (lines: Lines): Lines =>
  lines.filter((line) => ROLE_MODEL_LINE.test(line))
const ROLE_MODEL_LINE = /^VEKKO_(?:PLANNING|CODING)_MODEL=/
