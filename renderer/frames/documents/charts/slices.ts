/*
 * Draws a pie or a ring from the first series of a chart. Each slice starts where the last one
 * ended, counted as a share of the whole turn, so the order of the values is the order of the
 * slices.
 */
import type { Chart } from './read-chart'
import { svg, type Area } from './svg'

/** Parts of a whole, from the top on clockwise. */
export function drawSlices({ series: [first] }: Chart, area: Area): SVGElement {
  const drawn = svg('g')
  const values = (first?.values ?? []).map((value) => Math.max(0, value || 0))
  const total = values.reduce((sum, value) => sum + value, 0)
  // Without a total there are no shares, and the division below would give NaN.
  if (!first || total === 0) return drawn
  const radius = Math.min(area.width, area.height) / 2
  const [x, y] = [area.left + area.width / 2, area.top + area.height / 2]
  const inner = first.kind === 'ring' ? radius * 0.55 : 0
  const at = (part: number, reach: number) => {
    const angle = part * 2 * Math.PI - Math.PI / 2
    return `${x + Math.cos(angle) * reach} ${y + Math.sin(angle) * reach}`
  }
  let from = 0
  for (const [index, value] of values.entries()) {
    // A whole circle would end where it began, which is nothing.
    const to = Math.min(from + value / total, from + 0.99999)
    // An arc over half the circle needs this flag, or SVG would take the short way round.
    const large = to - from > 0.5 ? 1 : 0
    const outside = `M${at(from, radius)}A${radius} ${radius} 0 ${large} 1 ${at(to, radius)}`
    const back =
      inner > 0
        ? `L${at(to, inner)}A${inner} ${inner} 0 ${large} 0 ${at(from, inner)}`
        : `L${x} ${y}`
    drawn.append(svg('path', { d: `${outside}${back}Z`, fill: first.sliceColours[index] ?? '' }))
    from = to
  }
  return drawn
}
