import { type CSSProperties, type RefObject, useEffect, useState } from 'react'
import type { PagePort } from './page-port'

const MOST = 100_000
/** Below this nobody reads anything: the page stays as it is, and scrolls. */
const SMALLEST = 0.35

const sizeOf = (value: unknown): number =>
  typeof value === 'number' && value > 0 && value <= MOST ? value : 0

/** How a page is shown whole that is made as high as its window and holds more. */
function fitOf(message: Readonly<Record<string, unknown>>): CSSProperties | null {
  const height = sizeOf(message['height'])
  const content = sizeOf(message['content'])
  if (message['locked'] !== true || !height || content <= height + 1) return null
  const scale = height / content
  if (scale < SMALLEST) return null
  return {
    height: Math.ceil(content),
    transform: `scale(${scale})`,
    transformOrigin: 'top center',
  }
}

/** @param frame of the page. Once the room around it changes, the page is fitted anew. */
export function usePageFit(
  port: PagePort,
  frame: RefObject<HTMLElement | null>,
  isLeaving = false,
): CSSProperties | undefined {
  const [fit, setFit] = useState<CSSProperties | null>(null)
  useEffect(() => {
    if (isLeaving) return
    return port.listen((message) => {
      if (message['type'] === 'document-start') setFit(null)
      if (message['type'] === 'size') setFit((known) => known ?? fitOf(message))
    })
  }, [port, isLeaving])
  useEffect(() => {
    const room = frame.current?.parentElement
    if (!room || typeof ResizeObserver === 'undefined') return
    let last = ''
    const observer = new ResizeObserver(() => {
      const size = `${room.clientWidth} ${room.clientHeight}`
      if (last && last !== size) setFit(null)
      last = size
    })
    observer.observe(room)
    return () => observer.disconnect()
  }, [frame])
  return fit ?? undefined
}
