import { useSyncExternalStore } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button } from '../../../ui'
import { mobilePush } from '../../state/push/push'
import { agentLabel } from '../../state/store/server'
import './phone.css'

/** Asks before the phone does: what it is told there stays. */
export function TaskNotifications() {
  const t = useTexts('shell')
  const agent = useStore(agentLabel)
  const { visible } = useSyncExternalStore(mobilePush.subscribe, mobilePush.getSoftPrompt)
  if (!visible) return null
  return (
    <section className="task-notifications" aria-labelledby="task-notifications">
      <h2 id="task-notifications">{t('mobile.notify.title')}</h2>
      <p>{t('mobile.notify.body', { agent })}</p>
      <div className="task-notifications-answers">
        <Button variant="subtle" onClick={() => mobilePush.dismissSoftPrompt()}>
          {t('desktopOffer.notNow')}
        </Button>
        <Button variant="primary" onClick={() => void mobilePush.acceptSoftPrompt()}>
          {t('mobile.notify.allow')}
        </Button>
      </div>
    </section>
  )
}
