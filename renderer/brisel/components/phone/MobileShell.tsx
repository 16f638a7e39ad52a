import { useEffect, type ReactNode } from 'react'
import { displayToggleMode } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import { flipTheme, look } from '../../../lib/look/look'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { IconButton } from '../../../ui'
import { settings } from '../../state/data/settings'
import { closePopout, togglePopout } from '../../state/navigation'
import { navPopoutOpen } from '../../state/store/frame'
import { selection } from '../../state/store/selection'
import { BrowserShortcutButton } from '../browser/BrowserShortcutButton'
import { openDisplaySettings } from '../shell/open-dialogs'
import { PhoneCallButton } from '../voice/parts'
import { CreateMenu } from './CreateMenu'
import { MobileDrawer } from './MobileDrawer'
import { useMobileTitle } from './mobile-title'
import { useViewportZoomLock } from './use-zoom-lock'
import './phone.css'

const TaskNotifications = createPart(
  async () => (await import('./TaskNotifications')).TaskNotifications,
)

interface MobileShellProps {
  /** What another workspace than the chat lists in the drawer. */
  readonly navigation?: ReactNode
}

/** What stands around the screens on a phone, where the sidebar has no room. */
export function MobileShell({ navigation }: MobileShellProps) {
  const t = useTexts('shell')
  const chatTitle = useMobileTitle()
  const title = navigation ? t('workspaceMode.code') : chatTitle
  const isMenuOpen = useStore(navPopoutOpen)
  const { route } = useStore(selection)
  useViewportZoomLock()
  useEffect(() => closePopout, [])
  return (
    <>
      <header className="phone-bar">
        <IconButton
          of="menu"
          iconSize={20}
          label={t(isMenuOpen ? 'mobile.closeMenu' : 'mobile.openMenu')}
          tooltip={null}
          aria-expanded={isMenuOpen}
          onClick={togglePopout}
        />
        <h1 className="cut" title={title}>
          {title}
        </h1>
        <BrowserShortcutButton onPhone />
        <PhoneCallButton />
        <ThemeButton />
      </header>
      {host.isMobileShell && <TaskNotifications />}
      {!navigation && <CreateMenu key={route} />}
      <MobileDrawer open={isMenuOpen} onClose={closePopout}>
        {navigation}
      </MobileDrawer>
    </>
  )
}

/** Nothing where others decide how the page looks. */
function ThemeButton() {
  const t = useTexts('shell')
  const { theme, lockedByOrg } = useStore(look)
  const { showThemeToggle, show8bitToggle } = useStore(settings)
  const mode = displayToggleMode(
    { showThemeToggle: showThemeToggle !== false, show8bitToggle: show8bitToggle !== false },
    lockedByOrg,
  )
  if (mode !== 'menu' && mode !== 'theme') return null
  return (
    <IconButton
      of={theme === 'dark' ? 'sun' : 'moon'}
      iconSize={20}
      label={t(theme === 'dark' ? 'mobile.switchToLight' : 'mobile.switchToDark')}
      tooltip={null}
      onClick={mode === 'menu' ? () => void openDisplaySettings() : flipTheme}
    />
  )
}
