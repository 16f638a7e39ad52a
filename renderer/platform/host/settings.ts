/*
 * Reads, saves and checks provider settings over HTTP, and pairs each of these functions with a
 * bridge member's name through `ask`. Reading and saving pass through `unlessNotOffered`, so a
 * deployment that refuses the settings file yields empty settings or `false`; validation has no
 * such cushion, and its request errors reach the caller.
 */
import type { ProviderValidation } from '../../../shared/ipc-records'
import { asRecord, asText, isRecord } from '../../../shared/json'
import { ask, member } from './bridge'
import { HostRequestError, askAtStart, hostFetchJson } from './fetch'

const SETTINGS_FILE = '/api/v1/settings/raw'

const post = (path: string, body: object): Promise<unknown> =>
  hostFetchJson(path, { method: 'POST', body: JSON.stringify(body) })

/** Some deployments keep their settings file to themselves: that is an answer, not a failure. */
async function unlessNotOffered<Value>(request: Promise<Value>, instead: Value): Promise<Value> {
  try {
    return await request
  } catch (error) {
    // A 403 or 501 becomes `instead`; any other failure, a 500 for one, is thrown on.
    if (error instanceof HostRequestError && [403, 501].includes(error.status)) return instead
    throw error
  }
}

async function settingsFromServer(): Promise<Readonly<Record<string, string>>> {
  const answer = await unlessNotOffered(askAtStart(SETTINGS_FILE), {})
  // Values that are not strings are dropped: `{ A: 'x', B: 1 }` gives `{ A: 'x' }`.
  const entries = isRecord(answer) ? Object.entries(answer) : []
  return Object.fromEntries(
    entries.flatMap(([key, value]) => (typeof value === 'string' ? [[key, value]] : [])),
  )
}

async function saveOnServer(content: string): Promise<boolean> {
  // The body of the answer is ignored: a request that resolves counts as saved.
  const saved = post(SETTINGS_FILE, { content }).then(() => true)
  return unlessNotOffered(saved, false)
}

async function validateOnServer(
  provider: string,
  apiKey: string,
  baseUrl?: string,
  model?: string,
): Promise<ProviderValidation> {
  // `JSON.stringify` leaves out a `baseUrl` or `model` that is undefined.
  const body = { provider, apiKey, baseUrl, model }
  const answer = await post('/api/v1/settings/validate-provider', body)
  const { ok, error } = asRecord(answer)
  // Nothing but a literal `true` passes; a missing or odd `ok` is a refusal.
  return ok === true ? { ok } : { ok: false, error: asText(error) }
}

export const settings = {
  readSettings: ask('readSettings', settingsFromServer),
  /** Takes lines of KEY=VALUE. False where this deployment keeps no such file. */
  saveSettings: ask('saveSettings', saveOnServer),
  validateProvider: ask('validateProvider', validateOnServer),
  listServerModels: ask('listServerModels', (): readonly string[] => []),
  /** Null where nobody can tell. */
  getUsageEventsPref: async (): Promise<boolean | null> =>
    (await member('getUsageEventsPref')?.())?.enabled ?? null,
  setUsageEventsPref: async (enabled: boolean): Promise<boolean> =>
    (await member('setUsageEventsPref')?.(enabled))?.ok ?? false,
}
