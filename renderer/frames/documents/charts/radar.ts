/*
 * Draws a radar chart: categories become directions around a middle, and figures become distances
 * from it. One scale is made from the values of the whole chart, so the rings, the spokes and the
 * outlines of the series share it. The later steps lie over the earlier ones, which puts the
 * series on top of the grid.
 */
import { shownLanguage } from '../language'
import type { Chart } from './read-chart'
import { scaleOf } from './scale'
import { svg, type Area } from './svg'

const NAMES_HEIGHT = 18

/** Figures of one thing around a middle: the farther out, the higher. */
export function drawRadar({ series, categories }: Chart, area: Area): SVGElement {
  const drawn = svg('g')
  // At least three corners, since fewer would enclose no surface. A series longer than the list of
  // categories adds corners, which get an empty name.
  const count = Math.max(3, categories.length, ...series.map(({ values }) => values.length))
  const scale = scaleOf(series.flatMap(({ values }) => values))
  const radius = Math.max(10, Math.min(area.width / 2, area.height / 2) - NAMES_HEIGHT)
  const [x, y] = [area.left + area.width / 2, area.top + area.height / 2]
  // The quarter turn taken off puts index 0 at the top, and the rest follow clockwise: with a
  // count of 4, index 1 has angle 0 and lies to the right.
  const pointAt = (index: number, part: number) => {
    const angle = (index / count) * 2 * Math.PI - Math.PI / 2
    return { x: x + Math.cos(angle) * part * radius, y: y + Math.sin(angle) * part * radius }
  }
  const outline = (parts: readonly number[]) =>
    `M${parts.map((part, index) => Object.values(pointAt(index, part)).join(' ')).join('L')}Z`

  const figures = new Intl.NumberFormat(shownLanguage(), { maximumSignificantDigits: 6 })
  const quiet = { fill: 'none', stroke: 'currentColor', opacity: 0.16 }
  for (const tick of scale.ticks) {
    const part = scale.at(tick)
    const ring = outline(Array.from({ length: count }, () => part))
    const name = { x: x - 4, y: y - part * radius + 4, 'text-anchor': 'end', opacity: 0.6 }
    drawn.append(svg('path', { d: ring, ...quiet }), svg('text', name, figures.format(tick)))
  }
  for (let index = 0; index < count; index += 1) {
    const end = pointAt(index, 1)
    drawn.append(svg('path', { d: `M${x} ${y}L${end.x} ${end.y}`, ...quiet }))
    const side = Math.round(end.x - x)
    const name = pointAt(index, 1 + 10 / radius)
    // Names near the vertical middle are centred; the others grow away from the chart, so that
    // they don't run into it.
    const anchor = Math.abs(side) < 2 ? 'middle' : side > 0 ? 'start' : 'end'
    const place = { x: name.x, y: name.y + 4, 'text-anchor': anchor, opacity: 0.75 }
    drawn.append(svg('text', place, categories[index] ?? ''))
  }
  for (const { kind, colour, values } of series) {
    const d = outline(values.map((value) => scale.at(value || 0)))
    const opacity = kind === 'filled-radar' ? 0.35 : 0
    const look = { fill: colour, 'fill-opacity': opacity, stroke: colour, 'stroke-width': 2 }
    drawn.append(svg('path', { d, ...look }))
  }
  return drawn
}
