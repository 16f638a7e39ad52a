import { useTexts } from '../../../lib/i18n'
import { WEB_APP_URL } from '../../../lib/hosted/hosted-links'
import { OrbitMark } from '../../../ui'
import './boot.css'

/** What a plain browser shows of this page: it needs the window that starts the server for it. */
export function DesktopOnly() {
  const t = useTexts('app')
  return (
    <main className="boot-screen">
      <OrbitMark size={72} />
      <h1>{t('desktopOnly.title')}</h1>
      <p>{t('desktopOnly.body')}</p>
      <p>{t('desktopOnly.start')}</p>
      <p>
        <a className="link" href={WEB_APP_URL}>
          {t('desktopOnly.web')}
        </a>
      </p>
    </main>
  )
}
