import { useEffect, useRef, useState } from 'react'

/** How far from what can be seen, in the direction that people scroll. */
const NEAR = '600px 0px'

/** Tells whether an element is on the screen, or will soon be scrolled there. */
export function useIsNear<Box extends Element>() {
  const box = useRef<Box>(null)
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === 'undefined')
  useEffect(() => {
    if (!box.current || typeof IntersectionObserver === 'undefined') return
    const margins = { rootMargin: NEAR, scrollMargin: NEAR }
    const observer = new IntersectionObserver(
      ([entry]) => setIsNear(entry?.isIntersecting ?? false),
      { root: box.current.closest('[data-scroll]'), ...margins },
    )
    observer.observe(box.current)
    return () => observer.disconnect()
  }, [])
  return [box, isNear] as const
}
