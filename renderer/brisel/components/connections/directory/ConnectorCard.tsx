/*
 * Renders catalogue connectors as lines of a directory. `ConnectorSection` makes one card for each
 * connector, and the card turns its entry into a logo, a label, a description and marks for
 * `DirectoryEntry`, which knows nothing of connectors itself. A click goes the other way and hands
 * the whole entry to `onPick`.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Badge, Icon, type IconName, isIconName, Tooltip } from '../../../../ui'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { connectionInitials } from '../../../lib/connection-identity'
import { connectorAbout } from './connector-about'
import { ConnectorLogo } from '../../datavault/ConnectorLogo'
import './directory.css'

/**
 * Used when a connector has no icon name that `isIconName` accepts. The type promises an icon for
 * every text, but a category that isn't listed gives undefined, so the lookup needs its `database`
 * fallback.
 */
const CATEGORY_ICONS: Readonly<Record<string, IconName>> = {
  communication: 'mail',
  data: 'database',
  storage: 'folder',
  webapp: 'globe',
  developer: 'code',
}

function CatalogueLogo({ connector }: { readonly connector: ConnectorEntry }) {
  const { id, label = id, custom, category = '', logo, logo_url, logo_color } = connector
  // A custom connector without a picture gets no icon at all, so that only its initials and colour
  // are passed. Others always get one: with the category `storage` and a `logo` that is no icon
  // name it is `folder`, and with an unlisted category `database`.
  const hasOwn = !custom || Boolean(logo_url || logo)
  return (
    <ConnectorLogo
      name={label}
      initials={connectionInitials(label)}
      logoUrl={logo_url}
      connector={custom ? undefined : id}
      logo={
        hasOwn
          ? logo && isIconName(logo)
            ? logo
            : (CATEGORY_ICONS[category] ?? 'database')
          : undefined
      }
      color={logo_color}
    />
  )
}

interface EntryProps {
  readonly logo: ReactNode
  readonly label: string
  readonly description?: string
  readonly marks?: ReactNode
  readonly onClick: () => void
}

/** One line of the directory. */
export const DirectoryEntry = ({ logo, label, description, marks, onClick }: EntryProps) => (
  <button type="button" className="directory-entry" onClick={onClick}>
    {logo}
    <span className="directory-name">
      <b>{label}</b>
      {marks}
    </span>
    {description && <span className="directory-about">{description}</span>}
  </button>
)

interface ConnectorCardProps {
  readonly connector: ConnectorEntry
  readonly onPick: (connector: ConnectorEntry) => void
}

export function ConnectorCard({ connector, onPick }: ConnectorCardProps) {
  const t = useTexts('library')
  // A notice is written twice, in the tooltip and in the `unseen` span, so the button's text holds
  // it even when nobody hovers.
  const { id, label, custom, notice } = connector
  return (
    <DirectoryEntry
      logo={<CatalogueLogo connector={connector} />}
      label={label || id}
      description={connectorAbout(connector)}
      marks={
        <>
          {custom && (
            <Badge variant="muted" size="xs">
              {t('connectionCard.custom')}
            </Badge>
          )}
          {notice && (
            <Tooltip content={notice}>
              <span className="directory-notice">
                <Icon of="info" size={12} />
                <span className="unseen">{notice}</span>
              </span>
            </Tooltip>
          )}
        </>
      }
      onClick={() => onPick(connector)}
    />
  )
}

interface ConnectorSectionProps {
  readonly title?: string
  /**
   * Shown only beside a title. Zero is shown as well, since only undefined leaves it out.
   */
  readonly count?: number
  readonly connectors: readonly ConnectorEntry[]
  readonly onPick: (connector: ConnectorEntry) => void
}

export function ConnectorSection({ title, count, connectors, onPick }: ConnectorSectionProps) {
  // The title goes too when nothing is listed, so a caller can pass a filtered list as it is.
  if (connectors.length === 0) return null
  return (
    <section className="directory-section">
      {title && (
        <h3>
          {title} {count !== undefined && <span>{count}</span>}
        </h3>
      )}
      <div className="directory-entries">
        {connectors.map((connector) => (
          <ConnectorCard key={connector.id} connector={connector} onPick={onPick} />
        ))}
      </div>
    </section>
  )
}
