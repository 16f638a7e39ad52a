type Seen = (entry: ResizeObserverEntry) => void

const watched = new WeakMap<Element, Seen>()
let observer: ResizeObserver | null = null

/** Tells the size of an element now and after each change. All share one observer of the page. */
export function observeSize(element: Element, seen: Seen): () => void {
  if (typeof ResizeObserver === 'undefined') return () => undefined
  observer ??= new ResizeObserver((entries) => {
    for (const entry of entries) watched.get(entry.target)?.(entry)
  })
  watched.set(element, seen)
  observer.observe(element)
  return () => {
    watched.delete(element)
    observer?.unobserve(element)
  }
}
