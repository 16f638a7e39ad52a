import { useLayoutEffect, useRef, type ReactNode } from 'react'
import './items.css'
import './collection.css'
import { onEvent } from '../../../lib/page/on-event'

/** How far people had scrolled, by screen. */
const scrolled = new Map<string, number>()

interface CollectionPageProps {
  /** Who comes back finds the page where they left it. */
  readonly name: string
  readonly children: ReactNode
}

/** A screen that lists things: one column, which scrolls below its title bar. */
export function CollectionPage({ name, children }: CollectionPageProps) {
  const scroller = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const box = scroller.current
    if (!box) return
    box.scrollTop = scrolled.get(name) ?? 0
    const note = () => scrolled.set(name, box.scrollTop)
    return onEvent(box, 'scroll', note, { passive: true })
  }, [name])
  return (
    <div className="collection-scroller" ref={scroller}>
      <div className="collection">{children}</div>
    </div>
  )
}
