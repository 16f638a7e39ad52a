import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { useIsPageBehind } from '../../../ui'
import { isBrowserOnTop } from '../../state/browser/pane'
import { isCollapsible } from '../../state/navigation'
import { sidebarCollapsed, workspace } from '../../state/store/frame'
import { selection } from '../../state/store/selection'
import { isTalkInView } from '../../state/store/shown-conversation'
import { isTalking } from '../../state/voice/call-state'

/** In the sidebar, over the page where that is away, within a task on a phone, or above all of that. */
export type CallPlace = 'sidebar' | 'page' | 'task' | 'top'

export function useCallPlace(): CallPlace {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const shown = useStore(workspace)
  const canCollapse = isCollapsible(route, shown)
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  const isInTask = useStore(isTalkInView)
  const isOnLine = useStore(isTalking)
  const isBehind = useIsPageBehind()
  const isBrowserOver = useStore(isBrowserOnTop) && shown === 'brisel'
  // On a phone, a task's browser has a sign of the call itself.
  const isCovered = isBehind || (isBrowserOver && !(isMobile && isInTask))
  // Whoever is on the line sees it, and can hang up.
  if (isOnLine && isCovered) return 'top'
  if (isMobile) return isInTask ? 'task' : 'page'
  return isNarrow || isCollapsed ? 'page' : 'sidebar'
}
