/*
 * Chooses one of three footers for the sidebar. On the desktop, a local server that is offline or
 * busy comes first and replaces the others; next comes the menu of the signed-in user with a
 * settings button; without a user, a single settings row is left. Each of them offers a way into
 * the settings, so these can be reached in any state.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Icon, IconButton, Spinner } from '../../../../ui'
import { useCurrentUser } from '../../../state/account/use-current-user'
import { serverActivity } from '../../../state/data/local-server'
import { openSettings, settingsPlace } from '../../../state/settings-dialog'
import { isServerOnline } from '../../../state/store/server'
import { UserMenu } from '../account/UserMenu'
import { openServerHelp } from '../open-dialogs'
import './sidebar.css'

/** Who is signed in, or how the local server does when there is a word to say about it. */
export function SidebarFooter() {
  const t = useTexts('shell')
  const user = useCurrentUser()
  const isOnline = useStore(isServerOnline)
  // A null activity means that the server is not doing anything worth telling. Anything else
  // counts as busy, even while the server is online.
  const isBusy = useStore(serverActivity) !== null
  const isOpen = useStore(settingsPlace) !== null
  // Placed before the check for a user, so a signed-in person also sees the state of the server.
  // Outside the desktop app this is skipped, whether the server is online or not.
  if (host.isDesktop && (!isOnline || isBusy)) return <ServerState />
  if (user) {
    return (
      <footer className="sidebar-foot">
        <UserMenu user={user} />
        <IconButton
          of="settings"
          size="sm"
          iconSize={16}
          label={t('sidebar.openSettings')}
          tooltip={t('sidebar.settings')}
          tooltipSide="top"
          onClick={() => openSettings()}
        />
      </footer>
    )
  }
  return (
    <footer className="sidebar-foot">
      <button
        type="button"
        className="nav-row"
        aria-current={isOpen || undefined}
        onClick={() => openSettings()}
      >
        <Icon of="settings" />
        {t('sidebar.settings')}
      </button>
    </footer>
  )
}

function ServerState() {
  const t = useTexts('shell')
  // Null here means that the server is offline, since SidebarFooter draws this part only when it
  // is offline or busy. That is why the text falls back to 'offline', without a spinner.
  const activity = useStore(serverActivity)
  // Turned into undefined when false, so that aria-current is left off the button. The button
  // opens the settings at 'backend' and not at their default place.
  const isOpen = useStore(settingsPlace) !== null
  const details = t('sidebar.status.details')
  return (
    <footer className="sidebar-foot">
      <button
        type="button"
        className="server-state"
        title={details}
        aria-label={details}
        onClick={() => void openServerHelp()}
      >
        <span className="server-dot" data-busy={activity !== null || undefined} />
        <span className="cut">
          {t('sidebar.status.backend')} {t(`sidebar.status.${activity ?? 'offline'}`)}
        </span>
        {activity && <Spinner />}
      </button>
      <IconButton
        of="settings"
        size="sm"
        iconSize={16}
        label={t('sidebar.settings')}
        tooltipSide="top"
        aria-current={isOpen || undefined}
        onClick={() => openSettings('backend')}
      />
    </footer>
  )
}
