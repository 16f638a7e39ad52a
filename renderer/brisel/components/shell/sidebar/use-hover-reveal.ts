import { useEffect, useState, type PointerEvent } from 'react'
import { onEvent } from '../../../../lib/page/on-event'

/**
 * For controls that show while the pointer is over their row, or for as long as `sticky` holds them.
 * A row whose menu has closed hides them until the pointer comes anew.
 */
export function useHoverReveal(sticky = false) {
  const [hovered, setHovered] = useState<Element | null>(null)
  const [wasSticky, setWasSticky] = useState(sticky)
  if (wasSticky !== sticky) {
    setWasSticky(sticky)
    if (!sticky) setHovered(null)
  }
  useEffect(() => {
    if (!hovered) return
    // A row that the list moves away from under the pointer is never told that it has left.
    const look = ({ target }: Event) => {
      if (target instanceof Node && !hovered.contains(target)) setHovered(null)
    }
    return onEvent(document, 'pointerover', look)
  }, [hovered])
  return {
    hovered: hovered !== null,
    revealed: hovered !== null || sticky,
    hoverProps: {
      onPointerEnter: ({ currentTarget }: PointerEvent) => setHovered(currentTarget),
      onPointerLeave: () => setHovered(null),
    },
  }
}
