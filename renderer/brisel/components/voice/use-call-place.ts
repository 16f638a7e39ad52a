import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { useWhatIsInFront } from '../../../ui'
import { isCollapsible } from '../../state/navigation'
import { sidebarCollapsed, workspace } from '../../state/store/frame'
import { selection } from '../../state/store/selection'
import { isTalkInView } from '../../state/store/shown-conversation'
import { isLineFree } from '../../state/voice/call-state'

/** In the sidebar, over the page where that is away, within a task on a phone, or above a dialog. */
export type CallPlace = 'sidebar' | 'page' | 'task' | 'dialog'

export function useCallPlace(): CallPlace {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const shown = useStore(workspace)
  const canCollapse = isCollapsible(route, shown)
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  const isInTask = useStore(isTalkInView)
  const inFront = useWhatIsInFront()
  const isFree = useStore(isLineFree)
  // Whoever is on the line sees it, and can hang up, whatever covers the page.
  if (!isFree && inFront !== 'nothing') return inFront === 'dialog' ? 'dialog' : 'page'
  if (isMobile) return isInTask ? 'task' : 'page'
  return isNarrow || isCollapsed ? 'page' : 'sidebar'
}
