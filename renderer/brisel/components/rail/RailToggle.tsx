import { useTexts } from '../../../lib/i18n'
import { IconButton } from '../../../ui'
import { toggleRail, useRailPlace } from '../../state/rail'
import './rail.css'

/** Brings the rail back. While it is there, its own button takes it away. */
export function RailToggle() {
  const t = useTexts('chat')
  if (useRailPlace() !== 'away') return null
  return (
    <IconButton
      of="panelRight"
      size="sm"
      iconSize={16}
      className="rail-toggle"
      data-twin="rail"
      label={t('chatView.header.expandPanel')}
      onClick={toggleRail}
    />
  )
}
