import { useEffect, useEffectEvent } from 'react'
import { useRevalidator } from 'react-router'
import { useTexts } from '../../../lib/i18n'
import { EmptyState, PixelSprite, Spinner } from '../../../ui'
import { isServerOnline } from '../../state/store/server'

/** The server could not be reached when the conversation was opened. */
export function RouterUnavailable() {
  const t = useTexts('app')
  const { state, revalidate } = useRevalidator()
  const isIdle = state === 'idle'
  const tryAgain = () => void revalidate()
  const followServer = useEffectEvent(() => {
    if (isServerOnline.get()) tryAgain()
  })
  useEffect(() => isServerOnline.subscribe(() => followServer()), [])
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={t('router.unavailableTitle')}
      description={t('router.unavailableDescription')}
      action={{
        label: t(isIdle ? 'router.tryAgain' : 'router.retrying'),
        onClick: tryAgain,
        disabled: !isIdle,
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
