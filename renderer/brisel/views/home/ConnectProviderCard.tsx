import { useTexts } from '../../../lib/i18n'
import { Button } from '../../../ui'

interface ConnectProviderCardProps {
  readonly onOpenSettings?: (section: string) => void
}

/** Stands in place of the composer while no model could answer. */
export function ConnectProviderCard({ onOpenSettings }: ConnectProviderCardProps) {
  const t = useTexts('shell')
  return (
    <section className="home-connect-card">
      <h2>{t('home.connectProvider.title')}</h2>
      <p>{t('home.connectProvider.body')}</p>
      <div className="home-connect-actions">
        <Button variant="primary" onClick={() => onOpenSettings?.('agent')}>
          {t('sidebar.openSettings')}
        </Button>
      </div>
    </section>
  )
}
