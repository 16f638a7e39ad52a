/** What people see of voice. It loads once there is a voice service for them. */
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { isCollapsible } from '../../state/navigation'
import { sidebarCollapsed, workspace } from '../../state/store/frame'
import { selection } from '../../state/store/selection'
import { dictationOffered } from '../../state/voice/offer'
import type { DictationControlProps } from './DictationControl'

export type { DictationHandle } from './DictationControl'

const DictationControl = createPart(
  async () => (await import('./DictationControl')).DictationControl,
)

export const Dictation = (props: DictationControlProps) =>
  useStore(dictationOffered) ? <DictationControl {...props} /> : null

/** In the sidebar, over the page where that is away, or within a task on a phone. */
export type CallPlace = 'sidebar' | 'page' | 'task'

function useCallPlace(): CallPlace {
  const { isMobile, isNarrow } = useViewportBreakpoints()
  const { route } = useStore(selection)
  const canCollapse = isCollapsible(route, useStore(workspace))
  const isCollapsed = useStore(sidebarCollapsed) && canCollapse
  if (isMobile) return route === 'task' ? 'task' : 'page'
  return isNarrow || isCollapsed ? 'page' : 'sidebar'
}

const Call = createPart(async () => (await import('./Call')).Call)

/** Each place has one, and the call is drawn in one of them. */
export function CallIn({ place }: { readonly place: CallPlace }) {
  const isHere = useCallPlace() === place
  return useStore(dictationOffered) && isHere ? <Call place={place} /> : null
}

export const CallOrb = createPart(async () => (await import('./VoiceCallOrb')).VoiceCallOrb)
