import { type PointerEvent, type RefObject, useRef } from 'react'

/** Where a sheet came from. */
type SheetSide = 'left' | 'right' | 'bottom'

/** So far a finger may shake. */
const SLACK_PX = 10
/** Far enough, or quick enough, is a wish to be rid of it. */
const FAR = 1 / 3
const QUICK_PX_PER_MS = 0.5
/** Longer than any sheet takes to go. One that stayed open comes back. */
const GONE_AFTER_MS = 500

interface Push {
  readonly sheet: HTMLElement
  readonly x: number
  readonly y: number
  readonly since: number
}

/**
 * Lets a finger push a sheet back to where it came from. The answer belongs to the sheet, or to a larger
 * place that takes the finger for the sheet named. It works from wherever `touch-action` keeps the browser
 * from scrolling that way itself.
 */
export function useSwipeAway(
  side: SheetSide | null,
  onAway: () => void,
  named?: RefObject<HTMLElement | null>,
) {
  const push = useRef<Push>(null)

  const wayOf = ({ clientX, clientY }: PointerEvent, { x, y }: Push) => {
    if (side === 'bottom') return clientY - y - SLACK_PX
    return (side === 'left' ? x - clientX : clientX - x) - SLACK_PX
  }
  const end = (event: PointerEvent, isMeant: boolean) => {
    const pushed = push.current
    push.current = null
    if (!pushed) return
    const { sheet, since } = pushed
    const way = wayOf(event, pushed)
    const length = side === 'bottom' ? sheet.offsetHeight : sheet.offsetWidth
    const isAway = way > length * FAR || way / (event.timeStamp - since) > QUICK_PX_PER_MS
    sheet.style.transition = ''
    if (isMeant && isAway) onAway()
    setTimeout(() => (sheet.style.translate = ''), isMeant && isAway ? GONE_AFTER_MS : 0)
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { currentTarget: place, target, clientX: x, clientY: y, timeStamp: since } = event
      const sheet = named?.current ?? place
      // What floats above the sheet reports here too.
      const isOnIt = event.isPrimary && place.contains(target as Node)
      const isPush = side !== null && event.pointerType === 'touch' && isOnIt
      push.current = isPush ? { sheet, x, y, since } : null
    },
    onPointerMove(event: PointerEvent) {
      if (!push.current) return
      const way = Math.max(0, wayOf(event, push.current))
      const { style } = push.current.sheet
      style.transition = 'none'
      style.translate = side === 'bottom' ? `0 ${way}px` : `${side === 'left' ? -way : way}px`
    },
    onPointerUp: (event: PointerEvent) => end(event, true),
    // The browser scrolls what is in the sheet instead.
    onPointerCancel: (event: PointerEvent) => end(event, false),
  }
}
