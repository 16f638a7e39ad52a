type Seen = (entry: ResizeObserverEntry) => void

const watchers = new WeakMap<Element, Set<Seen>>()
let observer: ResizeObserver | null = null

/** Tells the size of an element now and after each change. All share one observer of the page. */
export function observeSize(element: Element, seen: Seen): () => void {
  if (typeof ResizeObserver === 'undefined') return () => undefined
  observer ??= new ResizeObserver((entries) => {
    for (const entry of entries) watchers.get(entry.target)?.forEach((tell) => tell(entry))
  })
  const watching = watchers.get(element) ?? new Set()
  watchers.set(element, watching.add(seen))
  observer.observe(element)
  return () => {
    watching.delete(seen)
    if (watching.size === 0) observer?.unobserve(element)
  }
}
