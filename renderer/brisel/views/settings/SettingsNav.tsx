/*
 * Draws the sections of the settings as a list of buttons, with a heading wherever the group
 * changes. It keeps no selection: the parent passes the current section in and learns of a click
 * through onSectionChange.
 */
import { Fragment } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { cx, Icon } from '../../../ui'
import {
  worksOffline,
  type SettingsSection,
  type SettingsSectionId,
} from '../../lib/settings/sections'
import { isServerOnline } from '../../state/store/server'
import './settings.css'
import '../../components/shell/sidebar/sidebar.css'

interface SettingsNavProps {
  /**
   * Sections of one group must stand together, because a heading appears whenever the group
   * differs from the one before. Groups A, A, B give two headings; A, B, A would give three.
   */
  readonly items: readonly SettingsSection[]
  readonly section: SettingsSectionId | null
  readonly onSectionChange: (id: SettingsSectionId) => void
  /** The list is a page of its own. */
  readonly isPage?: boolean
}

/** The list of sections. */
export function SettingsNav({ items, section, onSectionChange, isPage = false }: SettingsNavProps) {
  const t = useTexts('settings')
  // Applies to the desktop app alone; elsewhere no section is turned off. The store is read first,
  // so that the hook runs on every render whatever the host is.
  const isOffline = !useStore(isServerOnline) && host.isDesktop
  return (
    <nav className={cx('settings-nav', isPage && 'is-page')} aria-label={t('nav.ariaLabel')}>
      {items.map(({ id, icon, group }, index) => {
        const isOff = isOffline && !worksOffline(id)
        return (
          <Fragment key={id}>
            {items[index - 1]?.group !== group && (
              <div className="nav-heading">{t(`nav.groups.${group}`)}</div>
            )}
            <button
              type="button"
              className="nav-row"
              aria-current={id === section ? 'page' : undefined}
              aria-disabled={isOff || undefined}
              onClick={() => {
                // aria-disabled, unlike disabled, keeps the button focusable and lets clicks
                // through, so the click has to be ignored here.
                if (!isOff) onSectionChange(id)
              }}
            >
              <Icon of={icon} />
              <span className="cut">{t(`nav.items.${id}`)}</span>
              {isPage && <Icon of="chevRight" size={14} className="go" />}
            </button>
          </Fragment>
        )
      })}
    </nav>
  )
}
