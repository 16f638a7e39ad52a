/*
 * Draws one connection entry with its logo, badges, status and buttons, in the same way for the
 * grid and the list. What it shows comes from the entry and from factsOf, while the shared
 * removing store tells whether it is being disconnected. Activating it opens the connection's
 * drawer, and the disconnect button hands the entry to askToDisconnect, which asks first.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Badge, Button, IconButton } from '../../../ui'
import { ItemActions, ItemCard, ListItem, StatusDot } from '../../components/collection/items'
import { ConnectionLogo } from '../../components/connections/ConnectionLogo'
import { isUnrecognizedEngine } from '../../lib/connection-identity'
import type { ConnectionEntry } from './connection-entries'
import { factsOf } from './connection-facts'
import { askToDisconnect, removing } from './disconnect'
import { openConnection } from './open-drawer'
import './connections.css'

interface ConnectionItemProps {
  readonly entry: ConnectionEntry
  readonly view: 'grid' | 'list'
}

/** A connection as a card or as a row. */
export function ConnectionItem({ entry, view }: ConnectionItemProps) {
  const t = useTexts('library')
  const { title, subtitle, connection, kind } = entry
  const facts = factsOf(entry, t)
  // Looked up by the entry's key, so the buttons are also disabled when the removal was started
  // elsewhere, such as in the drawer.
  const isBusy = useStore(removing).has(entry.key)
  const isLegacy = isUnrecognizedEngine(connection.engine)
  const isCard = view === 'grid'
  // Both components are given the same props below; only the place of the disconnect button
  // differs.
  const Item = isCard ? ItemCard : ListItem
  // Custom connections have nothing to open: undefined leaves out the settings button and gives
  // the item no onActivate.
  const open = kind === 'custom' ? undefined : () => openConnection(entry)
  // False for a managed connection, which React draws as nothing.
  const disconnect = !facts.isManaged && (
    <Button
      size="xs"
      variant="subtle"
      className="on-hover connection-leave"
      disabled={isBusy}
      onClick={() => void askToDisconnect(entry)}
    >
      {t(isBusy ? 'connectionCard.removing' : 'connectionCard.disconnect')}
    </Button>
  )
  // The spoken action is chosen in order: a managed connection gets 'view' even when it needs a
  // reconnect, then comes 'reconnect', then 'manage'. A card holds the disconnect button in its
  // meta, a row in its actions, so it appears once in either view.
  return (
    <Item
      className="connection"
      data-needs-you={facts.needsReconnect || undefined}
      busy={isBusy}
      leading={
        <ConnectionLogo
          size="sm"
          title={title}
          engine={connection.engine}
          isCustom={facts.isCustom}
          color={facts.color}
        />
      }
      title={title}
      badges={facts.badges.map((badge) => (
        <Badge key={badge} variant="muted" size="xs">
          {badge}
        </Badge>
      ))}
      description={<span title={subtitle}>{subtitle}</span>}
      onActivate={open}
      activateLabel={t('connectionCard.activateLabel', {
        action: facts.isManaged ? 'view' : facts.needsReconnect ? 'reconnect' : 'manage',
        title: facts.isCustom ? t('connectionCard.customTitle', { title }) : title,
        subtitle,
        hint: isLegacy ? t('connectionCard.repairHint') : '',
      })}
      meta={
        <>
          <StatusDot tone={facts.needsReconnect ? 'warning' : 'muted'}>{facts.status}</StatusDot>
          {isCard && <ItemActions>{disconnect}</ItemActions>}
        </>
      }
      actions={
        <>
          {!isCard && disconnect}
          {open && (
            <IconButton
              of="sliders"
              size="xs"
              className="on-hover"
              label={t('connectionCard.settingsLabel', { title, subtitle })}
              disabled={isBusy}
              onClick={open}
            />
          )}
        </>
      }
    >
      {isLegacy && <p>{t('connectionCard.legacy')}</p>}
    </Item>
  )
}
