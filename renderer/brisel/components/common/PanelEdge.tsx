import { useState, type PointerEvent } from 'react'
import { sizeForKey, sizeFromDrag, type EdgeSide, type PanelRange } from './panel-size'
import './panel-edge.css'

interface PanelEdgeProps {
  readonly label: string
  readonly side: EdgeSide
  readonly size: number
  readonly range: PanelRange
  readonly onResize: (size: number) => void
}

/** Where the panel ends, away from its edge, and how long that is in which it stands. */
interface Drag {
  readonly end: number
  readonly around: number
}

function beginDrag(edge: HTMLElement, side: EdgeSide): Drag | null {
  const panel = edge.parentElement?.getBoundingClientRect()
  const around = edge.parentElement?.parentElement?.getBoundingClientRect()
  if (!panel || !around) return null
  return side === 'left'
    ? { end: panel.right, around: around.width }
    : { end: panel.bottom, around: around.height }
}

/** The edge of the panel that it stands in, to be dragged or moved by key. The panel is positioned. */
export function PanelEdge({ label, side, size, range, onResize }: PanelEdgeProps) {
  const [drag, setDrag] = useState<Drag | null>(null)
  const end = () => setDrag(null)
  const spoken = (value: number) => Math.round(range.isShare ? value * 100 : value)
  const follow = ({ clientX, clientY }: PointerEvent) => {
    if (!drag) return
    const pixels = drag.end - (side === 'left' ? clientX : clientY)
    onResize(sizeFromDrag(pixels, drag.around, range))
  }
  return (
    // A separator that can be moved is a control.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <hr
      className="panel-edge"
      data-side={side}
      aria-orientation={side === 'left' ? 'vertical' : 'horizontal'}
      aria-label={label}
      aria-valuemin={spoken(range.min)}
      aria-valuemax={spoken(range.max)}
      aria-valuenow={spoken(size)}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={0}
      data-active={drag !== null || undefined}
      onKeyDown={(event) => {
        const next = sizeForKey(size, range, side, event.key)
        if (next === null) return
        event.preventDefault()
        onResize(next)
      }}
      onPointerDown={(event) => {
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        setDrag(beginDrag(event.currentTarget, side))
      }}
      onPointerMove={follow}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    />
  )
}
