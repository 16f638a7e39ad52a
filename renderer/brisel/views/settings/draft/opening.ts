/** The dialog's own state begins and ends with it. */
import { endAll } from '../../../../lib/end-all'
import { onPageHide } from '../../../../lib/page/page-hide'
import { configuredProviders } from '../../../lib/settings/provider-entries'
import { refreshBranding } from '../../../state/data/branding'
import { refreshModels, settings } from '../../../state/data/settings'
import { settingsPlace } from '../../../state/settings-dialog'
import { endAutoSaves, saveWaiting } from './auto-save'
import { areProviderTestsAvailable, forgetFirstTest, testOnce } from './provider-tests'
import { endNotice } from './save-draft'
import { changeScreen, resetScreen } from './screen-state'
import { draftedSettings, dropDraft } from './settings-draft'

/** A model server of one's own is asked for what it has only when somebody wants to choose. */
const lacksModels = (): boolean =>
  configuredProviders(settings.get()).some(
    ({ type }) => !settings.get().recommendedModels?.[type]?.length,
  )

/** Begins when the dialog is drawn. Gives back how to end it. */
export function openSettingsState(): () => void {
  const anchor = settingsPlace.get()?.anchor
  changeScreen({
    initialTestDone: !areProviderTestsAvailable(),
    // Whoever is sent to a provider wants to change its key, even if the last test of it went well.
    editing: anchor === undefined ? [] : [anchor],
  })
  testOnce()
  if (lacksModels()) void refreshModels()
  // Its owner may have changed it since.
  void refreshBranding()
  const endWatch = endAll([draftedSettings.subscribe(testOnce), onPageHide(saveWaiting)])
  return () => {
    endWatch()
    forgetFirstTest()
    resetScreen()
    endAutoSaves()
    endNotice()
    dropDraft()
  }
}
