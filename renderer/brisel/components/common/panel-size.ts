/** How much room the panel behind an edge may take: in pixels, or as a share of what it stands in. */
export interface PanelRange {
  readonly min: number
  readonly max: number
  /** What an arrow key adds or takes. */
  readonly step: number
  readonly isShare?: boolean
}

/** The side at which the edge lies. The panel grows towards it. */
export type EdgeSide = 'left' | 'top'

const clamp = (size: number, { min, max }: PanelRange): number => Math.min(max, Math.max(min, size))

const ARROWS = {
  left: { more: 'ArrowLeft', less: 'ArrowRight' },
  top: { more: 'ArrowUp', less: 'ArrowDown' },
} as const satisfies Readonly<Record<EdgeSide, object>>

/** Null for a key that does not move the edge. */
export function sizeForKey(
  size: number,
  range: PanelRange,
  side: EdgeSide,
  key: string,
): number | null {
  const { more, less } = ARROWS[side]
  if (key === more) return clamp(size + range.step, range)
  if (key === less) return clamp(size - range.step, range)
  if (key === 'Home') return range.min
  return key === 'End' ? range.max : null
}

/** @param around the length of what the panel stands in */
export function sizeFromDrag(pixels: number, around: number, range: PanelRange): number {
  return clamp(range.isShare ? pixels / around : Math.round(pixels), range)
}
