/** The person's settings, and the models that they offer. */
import { textOf } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { createStore } from '../../../lib/store'
import { MOCK_DATA } from '../../api/mock-data'
import {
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
  toUiProviderId,
  type SettingsPatch,
  type SettingsRecord,
} from '../../lib/settings/settings-model'
import { onVerdileCredentialChanged } from '../../../platform/host'
import { agentLabel, refreshHealth } from '../store/server'

export const settings = createStore<SettingsRecord>(MOCK_DATA.settings)
export const settingsLoaded = createStore(false)

const DEFAULT_HARNESS = 'vekko'

/** Takes over what was loaded, saved or only tried. */
export function changeSettings(patch: SettingsPatch): void {
  if (patchChangesNothing(settings.get(), patch)) return
  const next = { ...settings.get(), ...patch }
  settings.set(next)
  applyBrowserStepsSettings(next)
  const name = textOf(next.harness) || DEFAULT_HARNESS
  agentLabel.set(name.charAt(0).toUpperCase() + name.slice(1))
}

export async function reloadSettings(): Promise<void> {
  changeSettings(await fetchSettings())
  settingsLoaded.set(true)
}

/** @throws an error whose message is fit to show */
export async function saveSettings(patch: SettingsPatch): Promise<void> {
  const saved = await updateSettings(patch)
  changeSettings(saved.settings ?? saved.committedPatch)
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
