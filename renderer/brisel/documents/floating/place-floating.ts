export interface FloatingOptions {
  readonly side?: 'below' | 'above'
  readonly align?: 'start' | 'center'
  readonly gap?: number
  readonly margin?: number
}

interface Size {
  readonly width: number
  readonly height: number
}

export interface AnchorRect {
  readonly top: number
  readonly bottom: number
  readonly left: number
  readonly width?: number
}

/** Where what is larger than its room begins: at the margin. */
const within = (value: number, room: number, margin: number): number =>
  Math.max(margin, Math.min(value, room - margin))

/** Where a panel stands beside its anchor, without leaving the window. */
export function placeFloating(
  anchor: AnchorRect,
  panel: Size,
  { side = 'below', align = 'start', gap = 6, margin = 8 }: FloatingOptions,
  window: Size,
): { readonly top: number; readonly left: number } {
  const top = side === 'above' ? anchor.top - gap - panel.height : anchor.bottom + gap
  const middle = anchor.left + (anchor.width ?? 0) / 2 - panel.width / 2
  const left = align === 'center' ? middle : anchor.left
  return {
    top: within(top, window.height - panel.height, margin),
    left: within(left, window.width - panel.width, margin),
  }
}
