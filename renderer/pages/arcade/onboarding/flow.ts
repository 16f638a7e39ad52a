import { isRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { createStore } from '../../../lib/store'
import { pickRoleModelLines } from '../../../lib/syncSettings'
import { messageOf } from '../message-of'
import { type Outside, realOutside } from './outside'
import {
  CUSTOM_MODEL,
  effectiveKey,
  effectiveModel,
  type ProviderChoice,
  providerSettingLines,
  toLines,
  validationTarget,
} from './provider-choice'
import { installResultAction, saveOnboardingSettings } from './save'
import { initialState, modelOptions, type OnboardingState } from './state'

const SUCCESS_SHOWN_MS = 2000
/** The page read them from the file, where they stay as they are. */
const NOT_SENT_BACK: readonly string[] = ['VEKKO_MEMORY_MODE', 'VEKKO_EPISODIC_MEMORY']

/** Model lines come along when there was no server yet to take them. */
export type OnComplete = (modelLines?: readonly string[]) => void

export type OnboardingFlow = ReturnType<typeof createOnboarding>

const text = sharedTranslator('setup')

/** What happens in the first run, from the first screen to the workspace. */
export function createOnboarding(outside: Outside = realOutside) {
  const state = createStore(initialState(outside))
  let onComplete: OnComplete = () => undefined
  /** One save at a time, and none after one that succeeded. */
  let hasSaveBegun = false

  const change = (changes: Partial<OnboardingState>) => {
    const next = { ...state.get(), ...changes }
    state.set({ ...next, model: next.model || (modelOptions(next)[0] ?? '') })
  }

  async function save(lines: readonly string[]): Promise<void> {
    const writer = {
      saveSettings: outside.saveSettings,
      syncToDb: outside.syncProviderSettings,
      syncModels: outside.syncModelSettings,
    }
    const result = await saveOnboardingSettings(writer, lines)
    const status = result.ok ? null : await outside.checkInstall().catch(() => null)
    const next = installResultAction(result, status)
    switch (next.action) {
      case 'success':
        change({ phase: 'success' })
        setTimeout(() => onComplete(), SUCCESS_SHOWN_MS)
        break
      case 'defer':
        onComplete(pickRoleModelLines(lines))
        break
      case 'error':
        hasSaveBegun = false
        change({ phase: 'error', error: next.error })
    }
  }

  async function saveOnce(lines: readonly string[]): Promise<void> {
    if (hasSaveBegun) return
    hasSaveBegun = true
    await save(lines)
  }

  async function loadModels(): Promise<void> {
    const catalog = await outside.fetchRecommendedModels()
    if (!catalog) return
    const { recommendedModels, modelLabels } = catalog
    change({
      recommendedModels: listsOf(recommendedModels),
      modelLabels: isRecord(modelLabels) ? textsOf(modelLabels) : {},
    })
  }

  function selectProvider(provider: ProviderChoice): void {
    const [first] = modelOptions({ ...state.get(), provider })
    const cleared = { typedModel: '', baseUrl: '', providerKey: '', error: '' }
    change({ ...cleared, provider, model: first ?? CUSTOM_MODEL })
  }

  async function connectOwnProvider(): Promise<void> {
    const entry = state.get()
    const key = effectiveKey(entry)
    const model = effectiveModel(entry)
    change({ phase: 'validating', error: '' })
    const { provider, baseUrl } = validationTarget(entry.provider, entry.baseUrl)
    // A check that nobody could make keeps no one out.
    const answer = await outside.validateProvider(provider, key, baseUrl, model).catch(() => null)
    if (answer?.ok === false) {
      const error = answer.error || text('onboarding.errors.validationFailed')
      change({ phase: 'quorl-no-llm', error })
      return
    }
    try {
      const settings = new Map(Object.entries(await outside.readSettings()))
      const chosen = providerSettingLines(entry.provider, key, entry.baseUrl, model)
      for (const [name, value] of chosen) settings.set(name, value)
      for (const name of NOT_SENT_BACK) settings.delete(name)
      await saveOnce(toLines(settings.set('VEKKO_TERMS_CONSENT', 'true')))
    } catch (error) {
      change({ phase: 'error', error: messageOf(error) })
    }
  }

  return {
    state,
    change,
    /** Who is told when the first run is through. */
    follow: (listener: OnComplete) => {
      onComplete = listener
    },
    loadModels,
    selectProvider,
    connectOwnProvider,
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'

const textsOf = (answer: object): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(answer).filter((entry) => isText(entry[1])))

const listsOf = (answer: unknown): OnboardingState['recommendedModels'] =>
  Object.fromEntries(
    Object.entries(isRecord(answer) ? answer : {}).map(([provider, ids]) => [
      provider,
      Array.isArray(ids) ? ids.filter(isText) : [],
    ]),
  )
