import { useTexts } from '../../../lib/i18n'
import { BILLING_URL } from '../../../lib/hosted-links'
import { Button } from '../../../ui'
import { useOpenConsole } from '../../hooks/plan-upgrade'

interface ConnectProviderCardProps {
  readonly onOpenSettings?: (section: string) => void
}

/** Stands in place of the composer while no model could answer. */
export function ConnectProviderCard({ onOpenSettings }: ConnectProviderCardProps) {
  const t = useTexts('shell')
  const openConsole = useOpenConsole()
  return (
    <section className="home-connect-card">
      <h2>{t('home.connectProvider.title')}</h2>
      <p>{t('home.connectProvider.body')}</p>
      <div className="home-connect-actions">
        <Button variant="primary" onClick={() => openConsole(BILLING_URL)}>
          {t('home.connectProvider.startFree')}
        </Button>
        {onOpenSettings && (
          <Button onClick={() => onOpenSettings('agent')}>{t('sidebar.openSettings')}</Button>
        )}
      </div>
    </section>
  )
}
