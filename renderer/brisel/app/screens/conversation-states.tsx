import { useRevalidator } from 'react-router'
import { useTexts } from '../../../lib/i18n'
import { EmptyState, PixelSprite, Spinner } from '../../../ui'

/** The server could not be reached when the conversation was opened. */
export function RouterUnavailable() {
  const t = useTexts('app')
  const { state, revalidate } = useRevalidator()
  // While the router is busy the button is disabled and says so, which keeps a second press from
  // starting another round.
  const isIdle = state === 'idle'
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={t('router.unavailableTitle')}
      description={t('router.unavailableDescription')}
      action={{
        label: t(isIdle ? 'router.tryAgain' : 'router.retrying'),
        onClick: () => void revalidate(),
        disabled: !isIdle,
        primary: true,
      }}
    />
  )
}

export function ConversationLoading() {
  return (
    <div className="screen-state" data-testid="conversation-loading">
      <Spinner />
    </div>
  )
}
