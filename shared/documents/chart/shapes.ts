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
  const round = (...sides: readonly Side[]) => (sides.includes(side) ? r : 0)
  const [a, b] = [round('up', 'left'), round('up', 'right')]
  const [c, d] = [round('down', 'right'), round('down', 'left')]
  return `M${x + a},${y}H${right - b}Q${right},${y} ${right},${y + b}V${bottom - c}Q${right},${bottom} ${right - c},${bottom}H${x + d}Q${x},${bottom} ${x},${bottom - d}V${y + a}Q${x},${y} ${x + a},${y}Z`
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
        ? circlePath(outer, outer, outer) + circlePath(outer, outer, inner, 0)
        : `M${at(start, outer)}A${outer},${outer} 0 ${large} 1 ${at(end, outer)}L${at(end, inner)}A${inner},${inner} 0 ${large} 0 ${at(start, inner)}Z`
    start = end
    return { path, index, value }
  })
}

/** An arc cannot end where it began: a circle takes two of them. */
export function circlePath(x: number, y: number, radius: number, sweep: 0 | 1 = 1): string {
  const arc = `A${radius},${radius} 0 1 ${sweep}`
  return `M${x},${y - radius}${arc} ${x},${y + radius}${arc} ${x},${y - radius}Z`
}
