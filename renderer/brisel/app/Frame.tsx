/*
 * Lays out the window in one of three ways: the phone shell, a sidebar that pops out over a narrow
 * page, or one that stands beside a wide page. The navigation comes from the workspace that is
 * shown, while the AppShell holds the panels of all opened workspaces. Width, route and stored
 * flags together decide whether the sidebar is seen and which action toggles it.
 */
import { useEffect, useRef, type ReactNode } from 'react'
import { createPart } from '../../lib/part'
import { useStore } from '../../lib/store'
import { cx, useInFront, useOverlayPresence, useWayBack } from '../../ui'
import { AppShell } from '../components/shell/AppShell'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { ScreenFailed } from '../components/shell/screen-states'
import { useViewportBreakpoints } from '../../lib/page/use-viewport-breakpoints'
import { SkipLink } from '../components/shell/SkipLink'
import { Sidebar } from '../components/shell/sidebar/Sidebar'
import { CallIn } from '../components/voice/parts'
import { AppDialogs } from './dialogs/AppDialogs'
import { DisplayEntry } from './DisplayEntry'
import { closePopout, isCollapsible, togglePopout, toggleSidebar } from '../state/navigation'
import { QuestionAnnouncer } from './QuestionAnnouncer'
import { ScreenAnnouncer } from './ScreenAnnouncer'
import { navPopoutOpen, openedWorkspaces, sidebarCollapsed, workspace } from '../state/store/frame'
import { selection } from '../state/store/selection'
import { useShortcuts } from './use-shortcuts'
import { useTouchPage } from './use-touch-page'
import { workspaces } from './workspaces'
import '../components/shell/app-shell.css'

const SAFE_TOP = 52

/**
 * Imported on its own, so the phone layout isn't part of this module's static imports.
 */
const MobileShell = createPart(
  async () => (await import('../components/phone/MobileShell')).MobileShell,
)

/** The sidebar, and the screen beside it. */
export function Frame() {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const shown = useStore(workspace)
  const { Navigation } = workspaces[shown]
  const canCollapse = isCollapsible(route, shown)
  const isPopoutOpen = useStore(navPopoutOpen)
  // The stored wish to collapse counts only where route and workspace allow it. Elsewhere the
  // sidebar stands open, and the stored value is left as it is.
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  // The shortcut, the sidebar's button and the floating hamburger share this one toggle, so they
  // act on the same flag at a given width.
  const toggle = isNarrow ? togglePopout : toggleSidebar
  useShortcuts(toggle)
  useTouchPage(isMobile)
  // The title bar makes room only when no sidebar stands beside the page. A wide window with a
  // collapsed sidebar gets 52 and the hamburger; once opened, it gets 0 and no hamburger. A phone
  // gets 0 and no onOpenSidebar.
  return (
    <div className="app" data-phone={isMobile || undefined}>
      {!isMobile && !isNarrow && !isCollapsed && <SkipLink />}
      {isMobile ? (
        <MobileShell
          navigation={shown === 'brisel' ? undefined : <Navigation isHidden={!isPopoutOpen} />}
        />
      ) : isNarrow ? (
        <Popout isOpen={isPopoutOpen}>
          <Sidebar onToggle={toggle}>
            <Navigation isHidden={!isPopoutOpen} />
          </Sidebar>
        </Popout>
      ) : (
        <Sidebar collapsed={isCollapsed} onToggle={canCollapse ? toggle : undefined}>
          <Navigation isHidden={isCollapsed} />
        </Sidebar>
      )}
      <AppShell
        titlebarSafeTop={!isMobile && (isNarrow || isCollapsed) ? SAFE_TOP : 0}
        showFloatingHamburger={isNarrow ? !isPopoutOpen : isCollapsed}
        onOpenSidebar={isMobile ? undefined : toggle}
      >
        <Workspaces />
      </AppShell>
      <CallIn place="page" />
      <CallIn place="top" />
      <ScreenAnnouncer />
      <QuestionAnnouncer />
      {!isMobile && <DisplayEntry />}
      <AppDialogs />
    </div>
  )
}

/** Each that was opened stays as it was left, out of sight and out of reach. */
function Workspaces() {
  const shown = useStore(workspace)
  return [...useStore(openedWorkspaces)].map((name) => {
    const { Part } = workspaces[name]
    // `hidden` is also what ScreenAnnouncer goes by: it looks for the `main` without it, so
    // exactly the shown panel may lack the attribute.
    return (
      <main key={name} className="workspace-panel" hidden={name !== shown}>
        <FailureBoundary of={name} fallback={(retry) => <ScreenFailed onRetry={retry} />}>
          <Part isActive={name === shown} />
        </FailureBoundary>
      </main>
    )
  })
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
  useWayBack(isOpen, closePopout)
  // Effects run after the commit, when `inert` is already gone from the popout; before that the
  // button couldn't take the focus. While closed, the children stay mounted but `inert` keeps
  // focus and clicks out.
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
