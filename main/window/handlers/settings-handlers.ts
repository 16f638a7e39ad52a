import { diagnostic } from '../../../shared/diagnostics'
import { IPC } from '../../../shared/ipc-channels'
import { briselEnvPath, ensureAccountDataRoot } from '../../home/brisel-home'
import { checkConfigured } from '../../account/configured-check'
import { homeSettings } from '../../home/home-settings'
import { listServerModels, validateProvider } from '../../connectors/provider-validation'
import { sendEvent } from '../../server/analytics'
import { usageEventsOn, writeUsageEventsPref } from '../../server/analytics-env'
import { envForRenderer } from '../../server/server-auth'
import { httpRequest } from '../../system/http-request'
import { errorCode } from '../../../node/fs-retry'
import { setAside } from '../../../node/set-aside'
import { updateFileAtomic } from '../../../node/write-file-atomic'
import { answer } from '../../system/ipc'

/** The file's variables with the given lines over them: a known name keeps its place. */
export function mergeEnvLines(file: string, lines: string): string {
  const variables = new Map<string, string>()
  for (const line of `${file}\n${lines}`.split('\n')) {
    const at = line.indexOf('=')
    if (at > 0) variables.set(line.slice(0, at), line.slice(at + 1))
  }
  return [...variables].map(([name, value]) => `${name}=${value}\n`).join('')
}

export const readSettings = () => envForRenderer(homeSettings())

export async function saveSettings(lines: string): Promise<true> {
  ensureAccountDataRoot()
  const path = briselEnvPath()
  const merge = () => updateFileAtomic(path, (file) => mergeEnvLines(file ?? '', lines))
  await merge().catch((error: unknown) => {
    if (errorCode(error) !== 'EACCES') throw error
    // One start as another user leaves a file that its person may not read, and could never set up anew.
    setAside(path)
    return merge()
  })
  if (lines.includes('VEKKO_TERMS_CONSENT=true')) sendEvent('VEKKOAPP_TERMS_ACCEPTED')
  if (lines.includes('VEKKO_QUORL_ENABLED=true')) sendEvent('VEKKOAPP_QUORLLLM')
  else if (/VEKKO_(?:ANTHROPIC|OPENAI)_API_KEY/.test(lines)) sendEvent('VEKKOAPP_BYOK')
  return true
}

async function setUsageEvents(enabled: unknown): Promise<{ readonly ok: boolean }> {
  if (typeof enabled !== 'boolean') return { ok: false }
  try {
    ensureAccountDataRoot()
    await writeUsageEventsPref(briselEnvPath(), enabled)
    return { ok: true }
  } catch (error) {
    diagnostic('main.app', 'ERROR', 'usage_events_failed_to_set_preference', error)
    return { ok: false }
  }
}

export function registerSettingsHandlers(): void {
  answer(IPC.SETTINGS_READ, readSettings)
  answer(IPC.SETTINGS_SAVE, saveSettings)
  answer(IPC.SETTINGS_CHECK_CONFIGURED, checkConfigured)
  answer(IPC.SETTINGS_VALIDATE, (provider, apiKey, baseUrl, model) =>
    validateProvider({ provider, apiKey, baseUrl, model }, httpRequest),
  )
  answer(IPC.SETTINGS_MODELS, (baseUrl, apiKey) => listServerModels(baseUrl, apiKey, httpRequest))
  answer(IPC.USAGE_EVENTS_GET, () => ({ enabled: usageEventsOn(homeSettings()) }))
  answer(IPC.USAGE_EVENTS_SET, setUsageEvents)
}
