import { useLayoutEffect, useRef, type HTMLAttributes, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { cx } from '../../../ui'
import { placeFloating, type AnchorRect, type FloatingOptions } from './place-floating'
import './floating.css'

interface FloatingPanelProps
  extends HTMLAttributes<HTMLDivElement>, Pick<FloatingOptions, 'side' | 'align' | 'gap'> {
  /** Without one it stays where it was. */
  readonly rect?: AnchorRect | (() => AnchorRect | null | undefined)
  /** What it is for those who hear the page. */
  readonly kind: 'dialog' | 'listbox' | 'toolbar'
  /** For what can scroll: it takes the room on its side of the anchor, but goes to the other for so little. */
  readonly leastRoom?: number
  readonly children: ReactNode
}

/** Between the panel and its anchor, and the edge of the window. */
const AROUND = 14

/** A panel over the page of a document, beside what it belongs to. */
export function FloatingPanel(props: FloatingPanelProps) {
  const {
    rect,
    side: wanted,
    align,
    gap,
    className,
    children,
    kind,
    leastRoom = 0,
    ...rest
  } = props
  const panel = useRef<HTMLDivElement>(null)
  // After each drawing, since the words in it may have changed its size.
  useLayoutEffect(() => {
    const element = panel.current
    const anchor = typeof rect === 'function' ? rect() : rect
    if (!element || !anchor) return
    const below = innerHeight - anchor.bottom - AROUND
    const isTight = below < leastRoom && anchor.top - AROUND > below
    const side = isTight ? 'above' : wanted
    element.style.setProperty('--room', `${isTight ? anchor.top - AROUND : below}px`)
    const size = { width: element.offsetWidth, height: element.offsetHeight }
    const window = { width: innerWidth, height: innerHeight }
    const { top, left } = placeFloating(anchor, size, { side, align, gap }, window)
    element.style.top = `${top}px`
    element.style.left = `${left}px`
  })
  return createPortal(
    <div ref={panel} role={kind} className={cx('popup', 'doc-floating', className)} {...rest}>
      {children}
    </div>,
    // A dialog takes no focus and no press outside of it.
    document.querySelector('.modal:has(.doc-page)') ?? document.body,
  )
}
