import { useEffect, useRef, type ReactNode } from 'react'
import { createPart } from '../../lib/part'
import { useStore } from '../../lib/store'
import { cx, useInFront, useOverlayPresence } from '../../ui'
import { AppShell } from '../components/shell/AppShell'
import { useViewportBreakpoints } from '../../lib/page/use-viewport-breakpoints'
import { Sidebar } from '../components/shell/sidebar/Sidebar'
import { AppDialogs } from './dialogs/AppDialogs'
import { DisplayEntry } from './DisplayEntry'
import { closePopout, isCollapsible, togglePopout, toggleSidebar } from '../state/navigation'
import { Screen } from './Screen'
import { ScreenAnnouncer } from './ScreenAnnouncer'
import { sidebarEntries } from './screens'
import { navPopoutOpen, sidebarCollapsed, workspace } from '../state/store/frame'
import { selection } from '../state/store/selection'
import { useShortcuts } from './use-shortcuts'
import '../components/shell/app-shell.css'

const SAFE_TOP = 52

const MobileShell = createPart(
  async () => (await import('../components/phone/MobileShell')).MobileShell,
)

/** The sidebar, and the screen beside it. */
export function Frame() {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const canCollapse = isCollapsible(route, useStore(workspace))
  const isPopoutOpen = useStore(navPopoutOpen)
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  const toggle = isNarrow ? togglePopout : toggleSidebar
  useShortcuts(toggle)
  return (
    <div className="app" data-phone={isMobile || undefined}>
      {isMobile ? (
        <MobileShell />
      ) : isNarrow ? (
        <Popout isOpen={isPopoutOpen}>
          <Sidebar entries={sidebarEntries} onToggle={toggle} />
        </Popout>
      ) : (
        <Sidebar
          entries={sidebarEntries}
          collapsed={isCollapsed}
          onToggle={canCollapse ? toggle : undefined}
        />
      )}
      <AppShell
        titlebarSafeTop={!isMobile && (isNarrow || isCollapsed) ? SAFE_TOP : 0}
        showFloatingHamburger={isNarrow ? !isPopoutOpen : isCollapsed}
        onOpenSidebar={isMobile ? undefined : toggle}
      >
        <main className="workspace-panel">
          <Screen />
        </main>
      </AppShell>
      <ScreenAnnouncer />
      {!isMobile && <DisplayEntry />}
      <AppDialogs />
    </div>
  )
}

interface PopoutProps {
  readonly isOpen: boolean
  readonly children: ReactNode
}

/** In narrow windows the sidebar lies over the page, and has the keys as long as it does. */
function Popout({ isOpen, children }: PopoutProps) {
  const popout = useRef<HTMLDivElement>(null)
  useInFront(popout, isOpen)
  useOverlayPresence(isOpen)
  useEffect(() => {
    if (isOpen) popout.current?.querySelector<HTMLElement>('.new-task')?.focus()
  }, [isOpen])
  return (
    <>
      <div
        className={cx('sidebar-scrim', isOpen && 'is-open')}
        aria-hidden="true"
        onClick={closePopout}
      />
      <div className="sidebar-popout" ref={popout} inert={!isOpen}>
        {children}
      </div>
    </>
  )
}
