import { type RefObject, useCallback, useLayoutEffect, useSyncExternalStore } from 'react'

interface Overlay {
  readonly element: Element
  readonly layer: number
}

let overlays: readonly Overlay[] = []
let behind: readonly Element[] = []
const listeners = new Set<() => void>()

/** Toasts are for whoever is in a dialog, too, and so is what goes on wherever somebody is. */
const staysInReach = (element: Element): boolean =>
  element.hasAttribute('data-in-reach') ||
  [...element.children].some((child) => child.hasAttribute('aria-live'))

/** A press on what is empty closes an overlay. It holds nothing that a key could reach. */
const isEmpty = (element: Element): boolean =>
  element.childElementCount === 0 && !element.matches('button, iframe')

/** What stands beside an element, up to the whole page. What floats above a dialog is in its portal. */
function besides(element: Element): readonly Element[] {
  const found: Element[] = []
  for (let inside = element; inside !== document.body;) {
    const around = inside.parentElement
    if (!around) break
    for (const other of around.children) {
      const isKept = other === inside || other.hasAttribute('inert') || staysInReach(other)
      if (!isKept && !isEmpty(other)) found.push(other)
    }
    inside = around
  }
  return found
}

function keep(next: readonly Overlay[]): void {
  overlays = next
  for (const element of behind) element.removeAttribute('inert')
  const top = overlays.toSorted((one, other) => one.layer - other.layer).at(-1)
  behind = top ? besides(top.element) : []
  for (const element of behind) element.setAttribute('inert', '')
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Whether an overlay keeps people from an element: what points at it has to wait. */
export function useIsBehind(element: Element | null): boolean {
  const look = useCallback(() => behind.some((one) => one.contains(element)), [element])
  return useSyncExternalStore(subscribe, look)
}

const isPageBehind = () => overlays.length > 0

/** Whether something lies over the page and keeps people from it. */
export const useIsPageBehind = (): boolean => useSyncExternalStore(subscribe, isPageBehind)

/** Only the highest of the overlays can be reached. Answers how to take this one away again. */
export function putInFront(element: Element, layer: number): () => void {
  const overlay = { element, layer }
  keep([...overlays, overlay])
  return () => keep(overlays.filter((one) => one !== overlay))
}

/** For what lies over the page without being a dialog, such as a drawer. */
export function useInFront(overlay: RefObject<Element | null>, active: boolean): void {
  useLayoutEffect(
    () => (active && overlay.current ? putInFront(overlay.current, 0) : undefined),
    [overlay, active],
  )
}
