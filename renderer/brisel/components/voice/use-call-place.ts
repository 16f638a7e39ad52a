import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { isCollapsible } from '../../state/navigation'
import { sidebarCollapsed, workspace } from '../../state/store/frame'
import { selection } from '../../state/store/selection'

/** In the sidebar, over the page where that is away, or within a task on a phone. */
export type CallPlace = 'sidebar' | 'page' | 'task'

export function useCallPlace(): CallPlace {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const shown = useStore(workspace)
  const canCollapse = isCollapsible(route, shown)
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  if (isMobile) return route === 'task' && shown === 'brisel' ? 'task' : 'page'
  return isNarrow || isCollapsed ? 'page' : 'sidebar'
}
