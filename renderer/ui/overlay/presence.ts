import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react'

/** Counts what is open of one kind, and tells when there is the first or no more. */
function createPresence() {
  let shown = 0
  const listeners = new Set<() => void>()
  const count = (change: 1 | -1) => {
    const before = shown > 0
    shown += change
    if (shown > 0 !== before) for (const listener of listeners) listener()
  }
  return {
    isAny: () => shown > 0,
    enter() {
      count(1)
      return () => count(-1)
    },
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
const covers = createPresence()
const floats = createPresence()

/** Counts one overlay that covers the window, while `active` and mounted. */
export function useOverlayPresence(active: boolean): void {
  useEffect(() => (active ? covers.enter() : undefined), [active])
}

/** The same for a menu, a list or a toast, which lies over a part of the window. */
export function useFloatPresence(active: boolean): void {
  useEffect(() => (active ? floats.enter() : undefined), [active])
}

const never = () => false

const useAny = ({ subscribe, isAny }: typeof covers): boolean =>
  useSyncExternalStore(subscribe, isAny, never)

/**
 * Whether something of the page lies over an element. A browser view lies above the page, so its pane takes
 * it away meanwhile.
 */
export function useIsCovered(element: RefObject<Element | null>): boolean {
  const isWindowCovered = useAny(covers)
  const isFloating = useAny(floats)
  const [isUnder, setIsUnder] = useState(false)
  useEffect(() => {
    if (!isFloating) return
    let frame = 0
    // What floats finds its place only once it is there, and moves with what it belongs to.
    const look = () => {
      setIsUnder(element.current !== null && isUnderFloat(element.current))
      frame = requestAnimationFrame(look)
    }
    look()
    return () => {
      cancelAnimationFrame(frame)
      setIsUnder(false)
    }
  }, [element, isFloating])
  return isWindowCovered || isUnder
}

function isUnderFloat(element: Element): boolean {
  const own = element.getBoundingClientRect()
  return [...document.querySelectorAll('.float-layer, .toast')].some((float) => {
    const { left, right, top, bottom } = float.getBoundingClientRect()
    return left < own.right && right > own.left && top < own.bottom && bottom > own.top
  })
}
