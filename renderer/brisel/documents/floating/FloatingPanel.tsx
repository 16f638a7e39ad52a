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
  readonly children: ReactNode
}

/** A panel over the page of a document, beside what it belongs to. */
export function FloatingPanel(props: FloatingPanelProps) {
  const { rect, side, align, gap, className, children, kind, ...rest } = props
  const panel = useRef<HTMLDivElement>(null)
  // After each drawing, since the words in it may have changed its size.
  useLayoutEffect(() => {
    const element = panel.current
    const anchor = typeof rect === 'function' ? rect() : rect
    if (!element || !anchor) return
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
