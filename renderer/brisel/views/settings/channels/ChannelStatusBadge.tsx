/*
 * Turns the facts about a channel into one small badge.
 */
import { useTexts } from '../../../../lib/i18n'
import { Badge } from '../../../../ui'
import type { ChannelState } from './channel-types'

interface ChannelStatusBadgeProps extends ChannelState {
  readonly isOffered: boolean
  readonly size?: 'xs' | 'sm'
}

export function ChannelStatusBadge(props: ChannelStatusBadgeProps) {
  const t = useTexts('settingsTools')
  const { isActive, isConfigured, isOffered, size = 'xs' } = props
  // Comes first, so a service that isn't offered says so even if it is configured.
  if (!isOffered) {
    return (
      <Badge size={size} variant="muted">
        {t('channels.status.comingSoon')}
      </Badge>
    )
  }
  // Active wins over configured. Both get the success colour, so only the words tell them apart.
  const state = isActive ? 'active' : isConfigured ? 'configured' : 'notConnected'
  return (
    <Badge size={size} variant={state === 'notConnected' ? 'muted' : 'success'} dot>
      {t(`channels.status.${state}`)}
    </Badge>
  )
}
