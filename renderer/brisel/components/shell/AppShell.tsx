import type { CSSProperties, ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { IconButton } from '../../../ui'
import './app-shell.css'

/** Where the button to open the sidebar stands: beside the window's own on the desktop. */
const BUTTON_LEFT = { web: 18, desktop: 97 } as const
const BUTTON_ROOM = 24

interface AppShellProps {
  readonly mainBg?: string
  /** How much the top of the window takes from the screens, in pixels. */
  readonly titlebarSafeTop: number
  readonly showFloatingHamburger: boolean
  /** Missing on a phone, whose bar leads there. */
  readonly onOpenSidebar?: () => void
  readonly children: ReactNode
}

/** The main area beside the sidebar, with a way back to the sidebar while it is away. */
export function AppShell(props: AppShellProps) {
  const { mainBg, titlebarSafeTop, showFloatingHamburger } = props
  const t = useTexts('shell')
  const left = host.isMac() ? BUTTON_LEFT.desktop : BUTTON_LEFT.web
  const safeAreas = {
    '--titlebar-safe-top': `${titlebarSafeTop}px`,
    '--titlebar-safe-left': `${titlebarSafeTop > 0 ? left + BUTTON_ROOM : 0}px`,
    background: mainBg,
  } as CSSProperties
  return (
    <>
      {props.onOpenSidebar && (
        <IconButton
          of="panelLeft"
          size="sm"
          iconSize={16}
          className="open-sidebar"
          data-twin="sidebar"
          style={{ left }}
          label={t('appShell.openSidebar')}
          inert={!showFloatingHamburger}
          onClick={props.onOpenSidebar}
        />
      )}
      <div className="main-area" style={safeAreas}>
        {props.children}
      </div>
    </>
  )
}
