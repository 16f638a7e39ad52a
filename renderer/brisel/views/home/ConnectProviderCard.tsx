import { useTexts } from '../../../lib/i18n'
import { useEffect } from 'react'
import { BILLING_URL } from '../../../lib/hosted/hosted-links'
import { canShowActions } from '../../lib/turn/agent-errors'
import { host } from '../../../platform/host'
import { Button } from '../../../ui'
import { useOpenBilling } from '../../state/account/plan-upgrade'
import { openSettings } from '../../state/settings-dialog'
import { trackComposerReady } from '../../lib/analytics/tasks'
import { markConsoleHandoffRecorded, readConsoleEntry } from '../../lib/task-modes/console-handoff'
import { exampleSlug } from '../../lib/task-modes/samples'
import './home.css'

/** Until then it may only stand in for a server that is still starting. */
const STANDS_FOR_MS = 5000

/** Somebody came from the hosted pages to try something, and cannot. */
function tellWhoWaits(): void {
  const entry = readConsoleEntry()
  if (!entry || entry.recorded) return
  markConsoleHandoffRecorded()
  const { entrySource, sample, start, placement } = entry
  const exampleId = sample ? exampleSlug(sample.label) : start
  trackComposerReady({ entrySource, exampleId, placement, prefilled: false, blocked: true })
}

/** Stands in place of the composer while no model could answer. */
export function ConnectProviderCard() {
  const hasAccounts = canShowActions() && host.offers.account
  const t = useTexts('shell')
  const openBilling = useOpenBilling()
  useEffect(() => {
    const timer = setTimeout(tellWhoWaits, STANDS_FOR_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <section className="home-connect-card">
      <h2>{t('home.connectProvider.title')}</h2>
      <p>{t(`home.connectProvider.${hasAccounts ? 'body' : 'bodyMobile'}`)}</p>
      <div className="home-connect-actions">
        {hasAccounts && (
          <Button variant="primary" onClick={() => openBilling(BILLING_URL, 'connect_provider')}>
            {t('home.connectProvider.startFree')}
          </Button>
        )}
        <Button onClick={() => openSettings('agent')}>{t('sidebar.openSettings')}</Button>
      </div>
    </section>
  )
}
