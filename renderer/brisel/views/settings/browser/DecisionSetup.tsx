/*
 * Lets somebody enter the address and key of a decision model and try them before the caller moves
 * on. The test hook holds the state that the button and the note show, and an edit in the fields
 * calls clear, which puts that state back to idle.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import { DecisionFields } from './DecisionFields'
import { useDecisionTest } from './decision-test'
import '../layout/layout.css'
import './browser.css'

/** The model without which the browser can't be turned on. */
export function DecisionSetup({ onPassed }: { readonly onPassed: () => void }) {
  const t = useTexts('settingsTools')
  const { state, isOff, clear, test } = useDecisionTest({
    passed: () => '',
    failed: (error) => t('browser.decisionsFailed', { error }),
    untested: t('browser.decisionsUntested'),
  })
  const run = async () => {
    // An edit or an unmount during the test makes it answer false, even if the model itself
    // passed. So onPassed runs only for values that were not changed since the press.
    if (await test()) onPassed()
  }
  return (
    <div className="decision-setup">
      <DecisionFields
        urlLabel={t('browser.decisionsUrl')}
        keyLabel={t('browser.decisionsKey')}
        onEdit={clear}
      />
      <div className="decision-test">
        <Button size="sm" focusableWhenDisabled disabled={isOff} onClick={() => void run()}>
          {t(state === 'testing' ? 'browser.decisionsTesting' : 'browser.decisionsTest')}
        </Button>
        <output className="setting-note" data-tone="danger">
          {typeof state === 'object' && state.note}
        </output>
      </div>
    </div>
  )
}
