import { type RefObject, useLayoutEffect } from 'react'
import { putInFront } from '../overlay/in-front'
import { firstControl, tabStops } from '../focus/tab-stops'

const GUARD = '[data-base-ui-focus-guard]'

/** Goes on at the other end of the dialog when the focus comes to one of the guards around it. */
function turnAtEnds(popup: HTMLElement): () => void {
  const around = popup.parentElement
  const turn = (event: FocusEvent) => {
    const guard = event.target
    if (!(guard instanceof Element) || !guard.matches(GUARD) || guard.parentElement !== around) {
      return
    }
    event.stopPropagation()
    const isBefore = guard.nextElementSibling === popup
    const next = tabStops(popup).at(isBefore ? -1 : 0) ?? popup
    next.focus()
  }
  around?.addEventListener('focusin', turn, true)
  return () => around?.removeEventListener('focusin', turn, true)
}

interface FocusInsideProps {
  readonly open: boolean
  readonly popup: RefObject<HTMLElement | null>
  readonly layer: number
}

/**
 * Keeps the keyboard in the dialog from the moment that it opens. The toolkit moves the focus a
 * frame later, and keys that come faster would go to the page behind. It stands after the popup,
 * which has noted by then what had the focus before.
 */
export function FocusInside({ open, popup, layer }: FocusInsideProps) {
  useLayoutEffect(() => {
    const element = popup.current
    if (!open || !element) return
    const portal = element.closest('[data-base-ui-portal]') ?? element
    const leaveFront = putInFront(portal, layer)
    const endTurns = turnAtEnds(element)
    firstControl(element)?.focus({ preventScroll: true })
    return () => {
      endTurns()
      leaveFront()
    }
  }, [open, popup, layer])
  return null
}
