/** The person's settings on the local server. Loads and saves run one after another. */
import {
  asRecord,
  isRecord,
  type JsonRecord,
  parseJson,
  recordsOf,
  textOf,
} from '../../../shared/json'
import { HOSTED_PROVIDER } from '../../../shared/hosted/hosted-provider'
import { oneAtATime } from '../../../shared/queues'
import { writeSettingsCache } from '../../lib/organization/organization-caches'
import { mergeEntries } from '../../lib/merge-changes'
import { host } from '../../platform/host'
import { recordRefreshScopes, type RefreshScope } from '../lib/models/catalog-refresh'
import { mergeModelCatalog } from '../lib/models/model-catalog'
import { providerStatusFromSettings } from '../lib/models/providers'
import { approvalsOffAt } from '../lib/settings/browser-steps'
import {
  SERVER_KEY_BY_SETTING,
  STORED_KEY,
  diffSettingsPatch,
  redactCommittedPatch,
  toUiProviderId,
  type ProviderEntry,
  type SettingsPatch,
  type SettingsRecord,
} from '../lib/settings/settings-model'
import { ask, askRecord } from './ask'
import { apiJson, apiRecord, refusalStatus, route, sending, whenRefused, withQuery } from './core'
import { MOCK_DATA } from './mock-data'
import { flag, maybe, number, recordOf, only, text, texts } from './readers'

/** What was loaded last. Saves write what differs from it. */
let settingsSnapshot: JsonRecord = {}
const inTurn = oneAtATime()

/** Ends when everything that was asked for so far is saved. Never fails. */
export const settingsSaved = (): Promise<unknown> => inTurn(() => Promise.resolve())

const readSettings = () => ask(providerStatusFromSettings, 'GET /settings/', {})

const readValidation = recordOf({
  configReady: maybe(flag),
  configError: maybe(text),
  provider: maybe(text),
})
/** Whether there is a model to work with. */
export const validateSettings = () => askRecord(readValidation, 'POST /settings/validate', {}, {})

const validated = (): Promise<Partial<SettingsRecord>> =>
  validateSettings().then(
    ({ provider, ...answer }) => ({ ...answer, providerLabel: provider }),
    () => ({}),
  )

async function loadSettings({ validate = true } = {}): Promise<SettingsRecord> {
  const [settings, validation, catalog] = await Promise.all([
    readSettings(),
    validate ? validated() : {},
    fetchRecommendedModels(),
  ])
  const loaded = { ...settings, ...validation, ...mergeModelCatalog(settings, catalog) }
  settingsSnapshot = loaded
  writeSettingsCache(loaded)
  return loaded
}

export const OFFLINE_SETTINGS: SettingsRecord = {
  ...MOCK_DATA.settings,
  configReady: false,
  configError: 'Backend is offline.',
}

/** Never fails: without the server there are settings that say so. */
export const fetchSettings = (): Promise<SettingsRecord> =>
  inTurn(loadSettings).catch(() => OFFLINE_SETTINGS)

/** Whether the person wants to be asked before a step in the browser. Null when it is unknown. */
export const readBrowserApproveSteps = (): Promise<{
  readonly asks: boolean
  readonly offAtMs: number | null
} | null> =>
  inTurn(async () => {
    const settings = await readSettings()
    const asks = settings['browserApproveSteps'] !== false
    return { asks, offAtMs: approvalsOffAt(settings) }
  }).catch(() => null)

export class SettingsSaveError extends Error {
  override readonly name = 'SettingsSaveError'
  constructor(
    cause: unknown,
    /** The settings that were not saved. */
    readonly failed: readonly string[],
  ) {
    super(`Failed to save settings: ${cause instanceof Error ? cause.message : textOf(cause)}`)
  }
}

type ServerValues = Readonly<Record<string, string>>

export interface SavedSettings {
  readonly status: 'ok'
  /** By the server's names. */
  readonly updated: readonly string[]
  readonly committedPatch: SettingsPatch
  /** The settings as they are now, or null when they could not be read. */
  readonly settings: SettingsRecord | null
}

/** Saves what changed. A value of null goes back to the server's default. */
export const updateSettings = (given: SettingsPatch): Promise<SavedSettings> =>
  inTurn(async () => {
    const patch = await withAllProviders(given)
    const changed = diffSettingsPatch(patch, settingsSnapshot)
    const values = await handOffHostedKey(changed)
    const cleared = await clearSettings(patch)
    const updated = await writeSettings(values)
    const handedOff = Object.keys(changed).filter((key) => !(key in values))
    const committedPatch = redactCommittedPatch(patch, [...updated, ...cleared, ...handedOff])
    settingsSnapshot = { ...settingsSnapshot, ...committedPatch }
    const settings = await loadSettings({ validate: false }).catch(() => null)
    return { status: 'ok', updated, committedPatch, settings }
  })

/** They are one value. Another window may have added some since it was read. */
async function withAllProviders(patch: SettingsPatch): Promise<SettingsPatch> {
  if (!Array.isArray(patch['providers'])) return patch
  const now = await readSettings().catch(() => settingsSnapshot)
  const lists = [settingsSnapshot, now, patch].map((one) => recordsOf(one['providers']))
  return { ...patch, providers: mergeEntries(lists, ({ type }) => textOf(type)) }
}

async function clearSettings(patch: SettingsPatch): Promise<readonly string[]> {
  const cleared: string[] = []
  for (const [name, value] of Object.entries(patch)) {
    const key = SERVER_KEY_BY_SETTING.get(name)
    if (value !== null || key === undefined || !Object.hasOwn(settingsSnapshot, name)) continue
    const request = apiJson(route`/settings/${key}`, { method: 'DELETE' })
    // One that the server does not have, or cannot clear, is as good as cleared.
    await whenRefused([400, 404], null, request).catch((error) => {
      throw new SettingsSaveError(error, [name])
    })
    cleared.push(key)
  }
  return cleared
}

async function writeSettings(values: ServerValues): Promise<readonly string[]> {
  const keys = Object.keys(values)
  if (keys.length === 0) return keys
  const read = only('updated', maybe(texts))
  const updated = await ask(read, 'PUT /settings/', {}, { values }).catch((error) => {
    throw new SettingsSaveError(error, keys)
  })
  return updated ?? keys
}

/** A desktop keeps the hosted key itself, so it never reaches the server's settings. */
async function handOffHostedKey(values: ServerValues): Promise<ServerValues> {
  const { quorl_api_key: key, ...rest } = values
  if (key === undefined) return values
  const answer = await host.verdileSetUserKey(key).catch((error) => {
    throw new SettingsSaveError(error, ['quorlApiKey'])
  })
  if (!answer.supported) return values
  if (!answer.ok) {
    const reason = answer.reason || 'could not store the Verdile key'
    throw new SettingsSaveError(reason, ['quorlApiKey'])
  }
  const providers = parseJson(rest['providers_json'] ?? '')
  return Array.isArray(providers)
    ? { ...rest, providers_json: JSON.stringify(providers.map(withoutHostedKey)) }
    : rest
}

function withoutHostedKey(entry: unknown): unknown {
  if (!isRecord(entry) || !entry['apiKey']) return entry
  const isHosted = toUiProviderId(textOf(entry['type'])) === HOSTED_PROVIDER
  return isHosted ? { ...entry, apiKey: STORED_KEY } : entry
}

const readTests = recordOf({
  providerStatus: asRecord,
  providerStatusDetails: asRecord,
  providerStatusReasons: asRecord,
})
/** By type of provider. */
export type ProviderTests = ReturnType<typeof readTests> & { readonly error?: string }

/** Tries the providers as they are given, or those that are stored. Never fails. */
export async function testProviders(
  providers?: readonly Partial<ProviderEntry>[],
): Promise<ProviderTests> {
  try {
    const given = providers ? { providers } : {}
    return await askRecord(readTests, 'POST /settings/test-providers', {}, given)
  } catch (error) {
    return { ...readTests({}), error: (error instanceof Error && error.message) || 'Test failed' }
  }
}

const readDecisionTest = recordOf({ ok: flag, ms: maybe(number), error: maybe(text) })

export async function testDecisionModel(url: string, apiKey: string, model: string) {
  const body = { url: url || null, apiKey: apiKey || null, model: model || null }
  const request = { ...sending('POST', body), timeoutMs: 20_000 }
  return readDecisionTest(await apiRecord('/settings/test-decision-model', request))
}

/** Null when there is no list to be had. */
export async function fetchRecommendedModels({
  refresh = false,
  scope = 'all',
}: { readonly refresh?: boolean; readonly scope?: RefreshScope } = {}): Promise<JsonRecord | null> {
  const query = refresh && { refresh, refresh_scope: scope === 'quorl' ? scope : null }
  const path = withQuery('/settings/recommended-models', query || {})
  const answer = await apiRecord(path).catch(() => null)
  if (answer) recordRefreshScopes(answer['refreshScopes'])
  return answer
}

const readKey = only('value', text)

/** A stored key in clear text, for its owner to see. Only the desktop's window is given one. */
export const revealSettingKey = async (name: string): Promise<string> =>
  host.isWeb ? '' : askRecord(readKey, 'GET /settings/reveal-key/{name}', { name }).catch(() => '')

/** The hosted key in use. Throws when the server says why there is none to show. */
export async function revealInferenceKey(): Promise<string> {
  if (host.isWeb) return ''
  try {
    return await askRecord(readKey, 'GET /runtime-credential/quorl/inference-key', {})
  } catch (error) {
    const status = refusalStatus(error)
    if (status === 409) throw error
    return status === 404 ? revealSettingKey('quorl') : ''
  }
}
