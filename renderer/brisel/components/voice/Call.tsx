import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import type { CallPlace } from './use-call-place'
import { VoiceCallPanel } from './VoiceCallPanel'
import { VoiceLauncher } from './VoiceLauncher'

/** A call, and where one begins. A phone has that in its bar. */
export function Call({ place }: { readonly place: CallPlace }) {
  const { isMobile } = useViewportBreakpoints()
  const isFloating = place === 'page'
  return (
    <>
      <VoiceCallPanel isFloating={isFloating} />
      {!isMobile && <VoiceLauncher isFloating={isFloating} />}
    </>
  )
}
