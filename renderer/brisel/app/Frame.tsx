import { useStore } from '../../lib/store'
import { cx } from '../../ui'
import { AppShell } from '../components/shell/AppShell'
import { useViewportBreakpoints } from '../hooks/useViewportBreakpoints'
import { AppSidebar } from './AppSidebar'
import { AppDialogs } from './dialogs/AppDialogs'
import { DisplayEntry } from './DisplayEntry'
import { isCollapsible, toggleSidebar } from './navigation'
import { Screen } from './Screen'
import { navPopoutOpen, sidebarCollapsed, workspace } from './store/frame'
import { selection } from './store/selection'
import { useShortcuts } from './useShortcuts'

const SAFE_TOP = 52

/** The sidebar, and the screen beside it. */
export function Frame() {
  useShortcuts()
  const { isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const shownWorkspace = useStore(workspace)
  const isPopoutOpen = useStore(navPopoutOpen)
  const isCollapsed = useStore(sidebarCollapsed) && isCollapsible(route, shownWorkspace)
  const isAway = isNarrow ? !isPopoutOpen : isCollapsed
  return (
    <div className="app">
      {isNarrow ? (
        <>
          <div
            className={cx('sidebar-scrim', isPopoutOpen && 'is-open')}
            aria-hidden="true"
            onClick={() => navPopoutOpen.set(false)}
          />
          <div className="sidebar-popout" inert={!isPopoutOpen}>
            <AppSidebar />
          </div>
        </>
      ) : (
        <AppSidebar collapsed={isCollapsed} />
      )}
      <AppShell
        titlebarSafeTop={isNarrow || isCollapsed ? SAFE_TOP : 0}
        showFloatingHamburger={isAway}
        onOpenSidebar={isNarrow ? () => navPopoutOpen.set(true) : toggleSidebar}
      >
        <main className="workspace-panel" inert={isNarrow && isPopoutOpen}>
          <Screen />
        </main>
      </AppShell>
      <DisplayEntry />
      <AppDialogs />
    </div>
  )
}
