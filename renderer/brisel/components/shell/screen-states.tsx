import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { EmptyState, PixelSprite, Spinner } from '../../../ui'
import { reloadPlace } from '../../state/address'
import { onServerBack } from '../../state/store/server'
import './app-shell.css'

/** The server could not be reached when the conversation was opened. */
export function RouterUnavailable() {
  const t = useTexts('app')
  const [isTrying, setIsTrying] = useState(false)
  const tryAgain = async () => {
    setIsTrying(true)
    await reloadPlace()
    setIsTrying(false)
  }
  useEffect(() => onServerBack(() => void tryAgain()), [])
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={t('router.unavailableTitle')}
      description={t('router.unavailableDescription')}
      action={{
        label: t(isTrying ? 'router.retrying' : 'router.tryAgain'),
        onClick: () => void tryAgain(),
        disabled: isTrying,
        primary: true,
      }}
    />
  )
}

/** Something in the screen cannot be drawn. */
export function ScreenFailed({ onRetry }: { readonly onRetry: () => void }) {
  const t = useTexts('app')
  const p = useTexts('projects')
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={p('messages.conversationHistory.unexpectedError')}
      action={{ label: t('router.tryAgain'), onClick: onRetry, primary: true }}
    />
  )
}

export function ScreenLoading() {
  return (
    <div className="screen-state" data-testid="conversation-loading">
      <Spinner />
    </div>
  )
}
