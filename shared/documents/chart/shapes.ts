type Side = 'up' | 'down' | 'right' | 'left'

export interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** A bar with rounded corners at the end where its value lies. */
export function roundedBarPath({ x, y, width, height }: Box, radius: number, side: Side): string {
  if (width <= 0 || height <= 0) return ''
  const r = Math.min(radius, width / 2, height / 2)
  const [right, bottom] = [x + width, y + height]
  switch (side) {
    case 'up':
      return `M${x},${bottom}V${y + r}Q${x},${y} ${x + r},${y}H${right - r}Q${right},${y} ${right},${y + r}V${bottom}Z`
    case 'down':
      return `M${x},${y}V${bottom - r}Q${x},${bottom} ${x + r},${bottom}H${right - r}Q${right},${bottom} ${right},${bottom - r}V${y}Z`
    case 'right':
      return `M${x},${y}H${right - r}Q${right},${y} ${right},${y + r}V${bottom - r}Q${right},${bottom} ${right - r},${bottom}H${x}Z`
    case 'left':
      return `M${right},${y}H${x + r}Q${x},${y} ${x},${y + r}V${bottom - r}Q${x},${bottom} ${x + r},${bottom}H${right}Z`
  }
}

export interface Arc {
  readonly path: string
  readonly index: number
  readonly value: number
}

const FULL = Math.PI * 2
const ALMOST = 1e-6

/** Slices of a ring around its own corner, clockwise from the top. */
export function donutArcs(values: readonly number[], outer: number, inner: number): readonly Arc[] {
  const total = values.reduce((sum, value) => sum + value, 0)
  const at = (angle: number, radius: number) =>
    `${outer + radius * Math.sin(angle)},${outer - radius * Math.cos(angle)}`
  let start = 0
  return values.map((value, index) => {
    const size = total === 0 ? 0 : (value / total) * FULL
    const end = start + size
    const large = size > Math.PI ? 1 : 0
    const path =
      size >= FULL - ALMOST
        ? ringPath(outer, inner)
        : `M${at(start, outer)}A${outer},${outer} 0 ${large} 1 ${at(end, outer)}L${at(end, inner)}A${inner},${inner} 0 ${large} 0 ${at(start, inner)}Z`
    start = end
    return { path, index, value }
  })
}

/** An arc cannot end where it began: a whole ring takes two of them each way. */
function ringPath(outer: number, inner: number): string {
  const circle = (radius: number, sweep: 0 | 1) =>
    `M${outer},${outer - radius}A${radius},${radius} 0 1 ${sweep} ${outer},${outer + radius}A${radius},${radius} 0 1 ${sweep} ${outer},${outer - radius}Z`
  return circle(outer, 1) + circle(inner, 0)
}
