import { createPortal } from 'react-dom'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import type { CallPlace } from './use-call-place'
import { VoiceCallPanel } from './VoiceCallPanel'
import { VoiceLauncher } from './VoiceLauncher'

/** A call, and where one begins. A phone has that in its bar. */
export function Call({ place }: { readonly place: CallPlace }) {
  const { isMobile } = useViewportBreakpoints()
  // What lies over the page keeps people from all that stands in it.
  if (place === 'top') return createPortal(<VoiceCallPanel place={place} />, document.body)
  return (
    <>
      <VoiceCallPanel place={place} />
      {!isMobile && <VoiceLauncher isFloating={place === 'page'} />}
    </>
  )
}
