import type { CSSProperties, ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton } from '../../../ui'
import './app-shell.css'

/** Where the button to open the sidebar stands. */
const BUTTON_LEFT = 18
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
  const safeAreas = {
    '--titlebar-safe-top': `${titlebarSafeTop}px`,
    '--titlebar-safe-left': `${titlebarSafeTop > 0 ? BUTTON_LEFT + BUTTON_ROOM : 0}px`,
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
          style={{ left: BUTTON_LEFT }}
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
