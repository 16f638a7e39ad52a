import { readable } from '../../../lib/message-of'
import { sharedTranslator } from '../../../lib/i18n'
import { failureText } from '../failure-text'
import {
  CUSTOM_MODEL,
  effectiveKey,
  effectiveModel,
  type ProviderChoice,
  providerSettingLines,
  toLines,
  validationTarget,
} from './provider-choice'
import type { Session } from './session'
import { modelOptions } from './state'

/** The page read them from the file, where they stay as they are. */
const NOT_SENT_BACK: readonly string[] = ['VEKKO_MEMORY_MODE', 'VEKKO_EPISODIC_MEMORY']

/** The road of those who bring a provider's key. */
export function ownKeyRoad({ state, outside, change, saveOnce }: Session) {
  const text = sharedTranslator('setup')

  function selectProvider(provider: ProviderChoice): void {
    const cleared = { typedModel: '', baseUrl: '', providerKey: '', serverModels: [], error: '' }
    const [first] = modelOptions({ ...state.get(), ...cleared, provider })
    change({ ...cleared, provider, model: first ?? CUSTOM_MODEL })
  }

  /** Nobody knows by heart what their server calls its models. Whoever has typed a name keeps it. */
  async function findServerModels(): Promise<void> {
    const entry = state.get()
    const { baseUrl: address = '' } = validationTarget(entry.provider, entry.baseUrl)
    if (entry.provider !== 'openai-compatible' || address === '') return
    const serverModels: readonly string[] = await outside
      .listServerModels(address, effectiveKey(entry))
      .catch(() => [])
    const { provider, baseUrl, providerKey, typedModel, model } = state.get()
    const isSame = baseUrl === entry.baseUrl && providerKey === entry.providerKey
    if (provider !== entry.provider || !isSame || typedModel !== '') return
    const [first = CUSTOM_MODEL] = serverModels
    change({ serverModels, model: serverModels.includes(model) ? model : first })
  }

  /** Rises with each check that begins or is called off, and only the latest has a say. */
  let checks = 0

  async function connectOwnProvider(): Promise<void> {
    checks += 1
    const check = checks
    const entry = state.get()
    const key = effectiveKey(entry)
    const model = effectiveModel(entry)
    change({ phase: 'validating', error: '' })
    const { provider, baseUrl } = validationTarget(entry.provider, entry.baseUrl)
    // A check that nobody could make keeps no one out.
    const answer = await outside.validateProvider(provider, key, baseUrl, model).catch(() => null)
    if (check !== checks) return
    if (answer?.ok === false) {
      const error = readable(answer.error, text('onboarding.errors.validationFailed'))
      change({ phase: 'quorl-no-llm', error })
      return
    }
    try {
      const settings = new Map(Object.entries(await outside.readSettings()))
      if (check !== checks) return
      const chosen = providerSettingLines(entry.provider, key, entry.baseUrl, model)
      for (const [name, value] of chosen) settings.set(name, value)
      for (const name of NOT_SENT_BACK) settings.delete(name)
      await saveOnce(toLines(settings.set('VEKKO_TERMS_CONSENT', 'true')))
    } catch (error) {
      change({ phase: 'error', error: failureText(error) })
    }
  }

  /** Some servers take minutes before their first word. */
  function cancelConnecting(): void {
    if (state.get().isSaving) return
    checks += 1
    change({ phase: 'quorl-no-llm' })
  }

  return { selectProvider, findServerModels, connectOwnProvider, cancelConnecting }
}
