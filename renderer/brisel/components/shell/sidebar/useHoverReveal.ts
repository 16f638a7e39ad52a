import { useState } from 'react'

/**
 * For controls that show while the pointer is over their row, or for as long as `sticky` holds them.
 * A row whose menu has closed hides them until the pointer comes anew.
 */
export function useHoverReveal(sticky = false) {
  const [hovered, setHovered] = useState(false)
  const [wasSticky, setWasSticky] = useState(sticky)
  if (wasSticky !== sticky) {
    setWasSticky(sticky)
    if (!sticky) setHovered(false)
  }
  return {
    hovered,
    revealed: hovered || sticky,
    hoverProps: {
      onPointerEnter: () => setHovered(true),
      onPointerLeave: () => setHovered(false),
    },
  }
}
