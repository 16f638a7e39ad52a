import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Icon, IconButton, Spinner } from '../../../../ui'

export interface SidebarFooterProps {
  readonly serverOnline: boolean
  readonly serverBusy?: boolean
  readonly serverBusyKind?: 'starting' | 'stopping'
  readonly onShowServerHelp: () => void
  /** The menu of the signed-in person, where somebody is. */
  readonly userMenu?: ReactNode
  /** Missing as long as there are no settings to open. */
  readonly onOpenSettings?: (section?: 'backend') => void
  readonly settingsActive?: boolean
}

/** Who is signed in, or how the local server does when there is a word to say about it. */
export function SidebarFooter(props: SidebarFooterProps) {
  const { serverOnline, serverBusy = false, userMenu, onOpenSettings, settingsActive } = props
  const t = useTexts('shell')
  if (host.isDesktop && (!serverOnline || serverBusy)) return <ServerState {...props} />
  if (userMenu) {
    return (
      <footer className="sidebar-foot">
        {userMenu}
        {onOpenSettings && (
          <IconButton
            of="settings"
            size="sm"
            iconSize={16}
            label={t('sidebar.openSettings')}
            tooltip={t('sidebar.settings')}
            tooltipSide="top"
            onClick={() => onOpenSettings()}
          />
        )}
      </footer>
    )
  }
  if (!onOpenSettings) return null
  return (
    <footer className="sidebar-foot">
      <button
        type="button"
        className="nav-row"
        aria-current={settingsActive || undefined}
        onClick={() => onOpenSettings()}
      >
        <Icon of="settings" />
        {t('sidebar.settings')}
      </button>
    </footer>
  )
}

function ServerState(props: SidebarFooterProps) {
  const { serverBusy, serverBusyKind = 'starting', onOpenSettings, settingsActive } = props
  const t = useTexts('shell')
  const details = t('sidebar.status.details')
  return (
    <footer className="sidebar-foot">
      <button
        type="button"
        className="server-state"
        title={details}
        aria-label={details}
        onClick={props.onShowServerHelp}
      >
        <span className="server-dot" data-busy={serverBusy || undefined} />
        <span className="cut">
          {t('sidebar.status.backend')}{' '}
          {t(serverBusy ? `sidebar.status.${serverBusyKind}` : 'sidebar.status.offline')}
        </span>
        {serverBusy && <Spinner />}
      </button>
      {onOpenSettings && (
        <IconButton
          of="settings"
          size="sm"
          iconSize={16}
          label={t('sidebar.settings')}
          tooltipSide="top"
          aria-current={settingsActive || undefined}
          onClick={() => onOpenSettings('backend')}
        />
      )}
    </footer>
  )
}
