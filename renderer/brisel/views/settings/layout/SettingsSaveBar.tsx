/*
 * Draws the save button and the words beside it. Both read the draft, the screen state and the
 * provider test results, and neither keeps state of its own. A press starts saveDraftSettings,
 * which reports its progress through the screen state, and that redraws both.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon, Spinner, Tooltip } from '../../../../ui'
import { isNameMissing, listedProviders } from '../../../lib/settings/provider-entries'
import { areProviderTestsAvailable, hasFailedProvider } from '../draft/provider-tests'
import { saveDraftSettings } from '../draft/save-draft'
import { useScreen } from '../draft/screen-state'
import { useDrafted, useIsDirty } from '../draft/settings-draft'
import './layout.css'

function useSaveBar() {
  const t = useTexts('settings')
  const isDirty = useIsDirty()
  const isFailing = useDrafted(hasFailedProvider)
  const isNameless = useDrafted((drafted) => isNameMissing(listedProviders(drafted)))
  const isSaving = useScreen((screen) => screen.isSaving)
  // A failed provider counts as work even when nothing was changed, so the same keys can be tested
  // again.
  const hasWork = isDirty || isFailing
  // The first match wins: a missing name comes before all else because it blocks saving even when
  // there are changes.
  const hint = () => {
    if (isNameless) return t('footer.hint.missingNames')
    if (isSaving) return t('footer.hint.saving')
    if (!hasWork) return t('footer.hint.noChanges')
    if (!areProviderTestsAvailable()) return t('footer.hint.save')
    return t(isFailing ? 'footer.hint.retest' : 'footer.hint.saveAndTest')
  }
  return { t, hasWork, isSaving, isOff: !hasWork || isSaving || isNameless, hint: hint() }
}

/** Saves what was changed in a section, and says what came of it. */
export function SettingsSaveBar() {
  const { t, hasWork, isSaving, isOff, hint } = useSaveBar()
  return (
    <>
      <SaveStatus hasWork={hasWork} />
      <Tooltip content={hint} side="top">
        <Button
          variant={hasWork ? 'primary' : 'default'}
          className="save-button"
          // The tooltip says why.
          focusableWhenDisabled
          disabled={isOff}
          onClick={() => void saveDraftSettings()}
        >
          {!hasWork && !isSaving && <Icon of="check" size={14} />}
          {isSaving
            ? t('footer.button.saving')
            : t(hasWork ? 'footer.button.save' : 'footer.button.saved')}
        </Button>
      </Tooltip>
    </>
  )
}

function SaveStatus({ hasWork }: { readonly hasWork: boolean }) {
  const t = useTexts('settings')
  const screen = useScreen(({ isSaving, isSaved, error, verdict, isVerdictShown }) => ({
    isSaving,
    isSaved,
    error,
    verdict,
    isVerdictShown,
  }))
  const stored = useDrafted(({ configReady = false, configError = '' }) => ({
    configReady,
    configError,
  }))
  // Until a save of this opening has brought a verdict, the readiness stored in the settings
  // speaks.
  const { configReady, configError } = screen.verdict ?? stored
  const isFailing = useDrafted(hasFailedProvider)
  const isTesting = areProviderTestsAvailable()
  // The order decides: an error of the save hides all else, then comes a running save, then a
  // fresh verdict. With configReady true, configError empty and one provider failed, the verdict
  // is not good and the general words for a test problem show.
  const [isGood, words] = ((): readonly [boolean, string] => {
    if (screen.error) return [false, screen.error]
    if (screen.isSaving)
      return [false, t(isTesting ? 'footer.status.testing' : 'footer.status.saving')]
    if (screen.isVerdictShown && configReady && !isFailing) {
      return [true, t(isTesting ? 'footer.status.testPassed' : 'footer.status.saved')]
    }
    if (screen.isVerdictShown) {
      const problem = isTesting ? 'footer.status.testProblem' : 'footer.status.configProblem'
      return [false, configError || t(problem)]
    }
    // Once the notice time has passed and the verdict is hidden, this keeps saying saved until
    // there is work again.
    if (screen.isSaved && !hasWork) return [true, t('footer.status.saved')]
    return [false, configError || t('footer.status.applyOnSave')]
  })()
  return (
    <output className="save-status" aria-atomic="true" data-failed={screen.error ? '' : undefined}>
      {screen.isSaving && <Spinner />}
      {isGood && <Icon of="check" size={14} />}
      {words}
    </output>
  )
}
