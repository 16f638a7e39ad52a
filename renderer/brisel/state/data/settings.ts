/** The person's settings, and the models that they offer. */
import { deepEqualJson } from '../../../../shared/deep-equal'
import { textOf } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { readSettingsCache } from '../../../lib/organization/organization-caches'
import { createStore } from '../../../lib/store'
import { MOCK_DATA } from '../../api/mock-data'
import {
  OFFLINE_SETTINGS,
  fetchRecommendedModels,
  fetchSettings,
  readBrowserApproveSteps,
  updateSettings,
} from '../../api/settings'
import { createCatalogRefresh, patchChangesNothing } from '../../lib/models/catalog-refresh'
import { mergeModelCatalog } from '../../lib/models/model-catalog'
import {
  applyBrowserStepsSettings,
  clearLegacyBrowserSteps,
  registerBrowserStepsSaver,
} from '../../lib/settings/browser-steps'
import {
  SERVER_KEY_BY_SETTING,
  toUiProviderId,
  type SettingsPatch,
  type SettingsRecord,
} from '../../lib/settings/settings-model'
import { onVerdileCredentialChanged } from '../../../platform/host'
import { agentLabel, refreshHealth } from '../store/server'

/** What holds where the server has nothing saved. Which models do, it says itself. */
const { planningModel: _p, codingModel: _c, defaultModel: _d, ...STANDARDS } = MOCK_DATA.settings

/** What was loaded last time, so that a window opens looking right. A damaged value is left out. */
function rememberedSettings(): SettingsRecord {
  const standards = new Map<string, unknown>(Object.entries(STANDARDS))
  const isSound = ([name, value]: readonly [string, unknown]) =>
    !standards.has(name) || kindOf(value) === kindOf(standards.get(name))
  const sound = Object.entries(readSettingsCache()).filter(isSound)
  return { ...STANDARDS, ...Object.fromEntries(sound) }
}

const kindOf = (value: unknown): string =>
  value === null ? 'null' : Array.isArray(value) ? 'list' : typeof value

export const settings = createStore<SettingsRecord>(STANDARDS)
/** Whether the server has told them since the page began. */
export const settingsLoaded = createStore(false)

/** Once it is known who is there: what somebody else has left is gone by then. */
export function recallSettings(): void {
  if (!settingsLoaded.get()) settings.set(rememberedSettings())
}

const DEFAULT_HARNESS = 'vekko'

function applySettings(next: SettingsRecord): void {
  if (!deepEqualJson(settings.get(), next)) settings.set(next)
  applyBrowserStepsSettings(next)
  const name = textOf(next.harness) || DEFAULT_HARNESS
  agentLabel.set(name.charAt(0).toUpperCase() + name.slice(1))
}

/** Takes over what was found out, saved or only tried. */
export function changeSettings(patch: SettingsPatch): void {
  if (!patchChangesNothing(settings.get(), patch)) applySettings({ ...settings.get(), ...patch })
}

/** What the server no longer has is gone here, too. */
function takeLoaded(loaded: SettingsRecord): void {
  const isSaved = (name: string) => SERVER_KEY_BY_SETTING.has(name) || name === 'defaultModel'
  const foundOut = Object.entries(settings.get()).filter(([name]) => !isSaved(name))
  applySettings({ ...STANDARDS, ...Object.fromEntries(foundOut), ...loaded })
}

/** @returns false when they cannot be had now */
export async function reloadSettings(): Promise<boolean> {
  const loaded = await fetchSettings()
  if (loaded === OFFLINE_SETTINGS) {
    const { configReady, configError } = loaded
    changeSettings({ configReady, configError })
    return false
  }
  takeLoaded(loaded)
  settingsLoaded.set(true)
  return true
}

/** @throws an error whose message is fit to show */
export async function saveSettings(patch: SettingsPatch): Promise<void> {
  const saved = await updateSettings(patch)
  if (saved.settings) takeLoaded(saved.settings)
  else changeSettings(saved.committedPatch)
  await refreshHealth()
}

const catalog = createCatalogRefresh({
  fetch: (scope) => fetchRecommendedModels({ refresh: true, scope }),
  // The lists may be on the screen: what is there keeps its place.
  apply: (answer) =>
    changeSettings({ ...mergeModelCatalog(settings.get(), answer, { keepOrder: true }) }),
})
/** Reads the models anew, all of them or the hosted ones alone. */
export const refreshModels = catalog.refresh

/** The kind of provider that the signed-in account has. */
const NONE: readonly string[] = []

/** The kind of provider whose model plans. */
export const planningProviderType = ({ planningProvider }: SettingsRecord): string =>
  toUiProviderId(textOf(planningProvider)) || HOSTED_PROVIDER

/** The models that can be picked for a task: those of the provider that plans. */
export const planningModels = (known: SettingsRecord): readonly string[] =>
  known.recommendedModels?.[planningProviderType(known)] ?? NONE

/** Begins when the App mounts. Gives back how to end it. */
export function watchSettings(): () => void {
  clearLegacyBrowserSteps()
  const endSaving = registerBrowserStepsSaver(saveSettings)
  // A hosted credential may come long after the page, and brings its models along.
  const endCredentials = onVerdileCredentialChanged(() => {
    void refreshHealth()
    void refreshModels()
  })
  return () => {
    endSaving()
    endCredentials()
    catalog.cancel()
  }
}

/** Switched off here, approvals may have been switched on again in another window. */
export async function rereadApprovals(): ReturnType<typeof readBrowserApproveSteps> {
  const now = await readBrowserApproveSteps()
  if (now) changeSettings({ browserApproveSteps: now.asks, browserApproveStepsOffAt: now.offAtMs })
  return now
}
