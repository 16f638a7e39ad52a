/** What the save bar does: saves the draft, asks whether it works, and says so. */
import { messageOf } from '../../../../lib/message-of'
import { sharedTranslator } from '../../../../lib/i18n'
import { isRecord } from '../../../../../shared/json'
import { validateSettings } from '../../../api/settings'
import { deepEqualJson } from '../../../../../shared/deep-equal'
import { normalizeLimits } from '../../../lib/settings/limits'
import {
  configuredProviders,
  isNameMissing,
  listedProviders,
} from '../../../lib/settings/provider-entries'
import { alignRoleProviders } from '../../../lib/settings/role-rows'
import type { SettingsPatch } from '../../../lib/settings/settings-model'
import { changeSettings, refreshModels, saveSettings, settings } from '../../../state/data/settings'
import { settingsPlace } from '../../../state/settings-dialog'
import { adoptModelsOfMovedServer } from './moved-server'
import { hasFailedProvider, runProviderTests } from './provider-tests'
import { changeScreen, currentOpening, screenState, type Verdict } from './screen-state'
import { acknowledge, capture, draftedSettings, isDirty } from './settings-draft'

const NOTICE_FOR_MS = 2400

/** The draft as it can be stored: limits within their bounds, roles with providers that have a key. */
function patchToSave(patch: SettingsPatch): SettingsPatch {
  const drafted = draftedSettings.get()
  const adjusted = alignRoleProviders(normalizeLimits(drafted))
  // Compared with the whole draft, not only with the patch: alignment may change a role that
  // nobody touched, and that correction has to be saved along with the rest.
  const corrected = Object.entries(adjusted).filter(
    ([name, value]) => !deepEqualJson(value, drafted[name]),
  )
  // Corrections come last, so they win over the patch's own value for the same name.
  return { ...normalizeLimits(patch), ...Object.fromEntries(corrected) }
}

let notice: ReturnType<typeof setTimeout> | undefined
export const endNotice = (): void => clearTimeout(notice)

export async function saveDraftSettings(): Promise<void> {
  // isSaving stays set until the verdict is in, so a second press during the tests does nothing
  // either.
  if (screenState().isSaving || isNameMissing(listedProviders(draftedSettings.get()))) return
  // resetScreen raises this number when the dialog goes. A save that outlives its dialog then
  // leaves the next one's screen state alone.
  const asked = currentOpening()
  const isOver = () => asked !== currentOpening()
  // Read before the save, because a successful one may clear providersTouched below.
  const mustTest = screenState().providersTouched || hasFailedProvider(draftedSettings.get())
  const { entries, patch } = capture()
  // A timer left from the previous save would hide the new verdict too early.
  clearTimeout(notice)
  changeScreen({ isSaving: true, isVerdictShown: false, error: '' })
  try {
    await saveSettings(patchToSave(patch))
  } catch (error) {
    const t = sharedTranslator('settings')
    const words = messageOf(error, t('footer.errors.saveFailed'))
    // Nothing was acknowledged, so the draft keeps its entries and can be saved again.
    if (!isOver()) changeScreen({ error: words, isSaved: false, isSaving: false })
    return
  }
  if (isOver()) return
  acknowledge(entries)
  // An entry replaced while the save ran survives acknowledge. If that leaves the draft dirty,
  // providersTouched stays and the next save tests again.
  changeScreen({ isSaved: true, ...(!isDirty() && { providersTouched: false, editing: [] }) })

  const { verdict, isFinal, tellTests } = await verify(patch, mustTest)
  // Test results belong to the shared settings, not to the dialog, so they are told even when it
  // has closed.
  tellTests?.()
  if (isOver()) return
  changeScreen({ verdict, isVerdictShown: true, isSaving: false })
  if (isFinal) {
    notice = setTimeout(() => changeScreen({ isVerdictShown: false }), NOTICE_FOR_MS)
    tellMended(verdict)
  }
}

interface Verified {
  readonly verdict: Verdict
  /** False when nobody could say: that stays to be read. */
  readonly isFinal: boolean
  readonly tellTests?: () => void
}

/**
 * Models come first because adopting them may save settings again, and the validation should see
 * the result. A failure in any step becomes a verdict instead of a rejection, since the caller
 * catches only errors of the save itself.
 */
async function verify(saved: SettingsPatch, mustTest: boolean): Promise<Verified> {
  try {
    await adoptModelsOfMovedServer(saved)
    const { configReady = false, configError = '' } = await validateSettings()
    changeSettings({ configReady, configError })
    const verdict = { configReady, configError }
    if (!mustTest) return { verdict, isFinal: true }
    const tellTests = await runProviderTests(configuredProviders(settings.get()))
    // Another key, or another server, has other models.
    void refreshModels()
    return { verdict, isFinal: true, tellTests }
  } catch (error) {
    const t = sharedTranslator('settings')
    const words = messageOf(error)
    const configError = words
      ? t('footer.errors.verifyFailed', { error: words })
      : t('footer.errors.checkFailed')
    return { verdict: { configReady: false, configError }, isFinal: false }
  }
}

/** Whoever came because something didn't work is led back to it once it does. */
function tellMended({ configReady }: Verdict): void {
  const place = settingsPlace.get()
  const { providerStatus } = settings.get()
  // Without an anchor no single provider is in question, and configReady alone decides.
  const isRefused =
    place?.anchor !== undefined &&
    isRecord(providerStatus) &&
    providerStatus[place.anchor] === 'fail'
  if (!place?.onMended || !configReady || isRefused) return
  // Cleared before the call, so that a place set by onMended is not wiped.
  settingsPlace.set(null)
  place.onMended()
}
