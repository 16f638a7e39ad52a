import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react'
import { observeSize } from '../../../lib/page/observe-size'
import { usePrefersReducedMotion } from '../../../ui'

const GLIDE = { duration: 180, easing: 'ease-out' }
/** What stands in the middle of a conversation: its words, and the field below them. */
const MIDDLE = '.chat-column, .chat-dock-column'

/** Lets what stands in the middle come from where it stood in another width. */
function glide(screen: HTMLElement, widthBefore: number): void {
  // Nothing reaches over the pane on its way.
  screen.animate([{ overflowX: 'clip' }, { overflowX: 'clip' }], GLIDE)
  for (const part of screen.querySelectorAll(MIDDLE)) {
    const column = Number.parseFloat(getComputedStyle(part).maxWidth)
    const edgeIn = (width: number) => Math.max(0, width - column) / 2
    const shift = edgeIn(widthBefore) - edgeIn(screen.offsetWidth)
    if (shift) part.animate([{ translate: `${shift}px` }, { translate: 'none' }], GLIDE)
  }
}

/**
 * A pane beside the screen takes its width at once: one that grew would have the words laid out anew in each
 * frame. They glide to their new place instead.
 * @param pane which one stands there
 * @param place what the screen shows. Where that changes too, nothing moves
 * @returns whether the pane came while the person looked at the same
 */
export function useMakingRoom(
  screen: RefObject<HTMLElement | null>,
  pane: string | undefined,
  place: unknown,
): boolean {
  const [shown, setShown] = useState({ pane, place, isSame: false })
  if (shown.pane !== pane || shown.place !== place) {
    setShown({ pane, place, isSame: shown.place === place })
  }
  const isCalm = usePrefersReducedMotion()
  const width = useRef(0)
  useEffect(() => {
    const element = screen.current
    if (!element) return undefined
    return observeSize(element, () => {
      width.current = element.offsetWidth
    })
  }, [screen])
  useLayoutEffect(() => {
    if (screen.current && shown.isSame && !isCalm) glide(screen.current, width.current)
  }, [screen, shown, isCalm])
  return shown.isSame
}
