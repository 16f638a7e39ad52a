/*
 * Draws one recipient as an avatar, a name, an optional second line and an optional remove button,
 * and also a placeholder of the same kind for rows still to come. The avatar is hidden from screen
 * readers, as the text beside it already names the recipient.
 */
import type { CSSProperties } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, IconButton, type IconName } from '../../../ui'
import { initialsOf } from '../../lib/sharing/directory'
import type { RecipientRowItem } from './recipient-rows'
import './recipients.css'

/**
 * People are left out because they get letters. The Record type makes a new kind without an icon a
 * compile error.
 */
const ICONS: Readonly<Record<Exclude<RecipientRowItem['kind'], 'person'>, IconName>> = {
  team: 'people',
  email: 'mail',
  outside: 'mail',
  org: 'building',
  private: 'lock',
}

/** Initials for people, a mark for everybody else. */
export function RecipientAvatar({ row }: { readonly row: RecipientRowItem }) {
  const { kind, person, muted = false } = row
  // A muted person keeps the person kind but gets a question mark in place of initials.
  const isKnown = kind === 'person' && !muted
  return (
    <span
      className={cx('face', isKnown && 'is-person', kind === 'outside' && 'is-outside')}
      data-muted={muted || undefined}
      aria-hidden="true"
    >
      {kind !== 'person' && <Icon of={ICONS[kind]} size={14} />}
      {kind === 'person' && (isKnown ? initialsOf(person ?? {}) : '?')}
    </span>
  )
}

interface RecipientRowProps {
  readonly row: RecipientRowItem
  /**
   * Without a handler the row has no remove button, and removeLabel goes unused.
   */
  readonly onRemove?: () => void
}

export function RecipientRow({ row, onRemove }: RecipientRowProps) {
  const t = useTexts('library')
  const { kind, primary, secondary, muted, removeLabel } = row
  return (
    <li className="recipient" data-recipient-row={kind} data-muted={muted || undefined}>
      <RecipientAvatar row={row} />
      <span className="recipient-names">
        <span className="cut" title={primary}>
          {primary}
        </span>
        {secondary && <span className="recipient-second cut">{secondary}</span>}
      </span>
      {onRemove && (
        <IconButton
          of="close"
          size="xs"
          label={removeLabel}
          tooltip={t('recipients.removeTooltip')}
          onClick={onRemove}
        />
      )}
    </li>
  )
}

/** Stands where a row will be. */
export const RecipientSkeletonRow = ({ width }: { readonly width: number }) => (
  <div
    className="recipient-skeleton"
    style={{ '--width': `${width}%` } as CSSProperties}
    data-testid="recipient-skeleton"
    aria-hidden="true"
  >
    <span />
    <span />
    <span />
  </div>
)
