/*
 * Draws charts with axes: columns, bars, lines, areas and points, also several kinds in one plot.
 * Values are first turned into spans from a lower to an upper end, stacked where the chart asks
 * for it, and the scale is made from those spans. Grid and names are drawn first, then bars, then
 * lines and areas, so that later ones lie on top. Bars that lie swap the two axes, which `along`
 * and `isLying` carry through the code.
 */
import { shownLanguage } from '../language'
import type { Chart, Series } from './read-chart'
import { scaleOf, type Scale } from './scale'
import { svg, type Area } from './svg'

const LETTER = 6.2

/**
 * By series, then by place in it, so the indexes must stay in step with `series` and its `values`.
 */
type Heights = readonly (readonly (readonly [from: number, to: number])[])[]

/** Where the bars and areas of each series begin and end: one upon the other, if they are stacked. */
function heightsOf({ series, stacking }: Chart): Heights {
  const totals = new Map<number, number>()
  const sums = new Map<number, number>()
  for (const { values } of series) {
    for (const [at, value] of values.entries()) {
      // A missing number counts as 0 here, as a single NaN would spoil the total. Absolute amounts
      // keep negative values from cancelling positive ones.
      totals.set(at, (totals.get(at) ?? 0) + Math.abs(value || 0))
    }
  }
  return series.map(({ values }) =>
    values.map((value, at) => {
      // The value stays as it is, even NaN, so that the drawing can leave out a gap instead of
      // showing a zero.
      if (stacking === 'none') return [0, value]
      const whole = totals.get(at) ?? 1
      // In percent, 30 and 10 at the same place have a total of 40 and give the spans 0 to 75 and
      // 75 to 100. If all are 0, dividing by 1 avoids NaN.
      const own = stacking === 'percent' ? ((value || 0) / (whole || 1)) * 100 : value || 0
      const from = sums.get(at) ?? 0
      // Each series begins where the one before it ended, so the series have to be walked in their
      // order.
      sums.set(at, from + own)
      return [from, from + own]
    }),
  )
}

const label = (text: string, x: number, y: number, anchor: string): SVGElement =>
  svg('text', { x, y, 'text-anchor': anchor, opacity: 0.75 }, text)

export function drawPlot(chart: Chart, room: Area): SVGElement {
  const { series, categories } = chart
  // The first series decides how the whole plot lies.
  const isLying = series[0]?.kind === 'bar'
  const heights = heightsOf(chart)
  const scale = scaleOf(heights.flat(2))
  const figures = new Intl.NumberFormat(shownLanguage(), { maximumSignificantDigits: 6 })
  const names = scale.ticks.map(
    (tick) => figures.format(tick) + (chart.stacking === 'percent' ? '%' : ''),
  )
  // The 0 covers an empty list, for which `Math.max` alone would give -Infinity.
  const longest = (texts: readonly string[]) => Math.max(0, ...texts.map(({ length }) => length))
  // Names at the left are categories if bars lie, otherwise figures. They get a third of the room
  // at most.
  const margin = Math.min(room.width / 3, longest(isLying ? categories : names) * LETTER + 8)
  const area: Area = {
    left: room.left + margin,
    top: room.top,
    width: Math.max(1, room.width - margin),
    height: Math.max(1, room.height - 18),
  }
  // At least 1, as the slot is a division by it.
  const count = Math.max(1, ...series.map(({ values }) => values.length))
  const slot = (isLying ? area.height : area.width) / count
  // Turns a value into a coordinate: x for lying bars, otherwise y. SVG counts y downwards, so the
  // share of the scale is taken from 1.
  const along = (value: number) =>
    isLying
      ? area.left + scale.at(value) * area.width
      : area.top + (1 - scale.at(value)) * area.height
  const drawn = svg('g')

  for (const [index, tick] of scale.ticks.entries()) {
    const at = along(tick)
    const line = isLying
      ? { x1: at, x2: at, y1: area.top, y2: area.top + area.height }
      : { x1: area.left, x2: area.left + area.width, y1: at, y2: at }
    drawn.append(
      svg('line', { ...line, stroke: 'currentColor', opacity: tick === 0 ? 0.5 : 0.14 }),
      isLying
        ? label(names[index] ?? '', at, area.top + area.height + 14, 'middle')
        : label(names[index] ?? '', area.left - 6, at + 4, 'end'),
    )
  }
  const across = scaleOf(
    series.flatMap((each) => each.across),
    false,
  )
  if (series.some(({ kind }) => kind === 'points')) drawn.append(...drawAcross(across, area))
  // Names that would run into each other are left out.
  const every = isLying
    ? Math.ceil(14 / slot)
    : Math.ceil((longest(categories) * LETTER + 6) / slot)
  // `every` is the step between names that are shown: 10 letters take 68, so slots of 20 give a
  // step of 4 and the names 0, 4, 8. Lying bars compare the height of a line instead, and their
  // first category is at the bottom.
  for (const [index, name] of categories.entries()) {
    if (index % every !== 0) continue
    const middle = (index + 0.5) * slot
    drawn.append(
      isLying
        ? label(name, area.left - 6, area.top + area.height - middle + 4, 'end')
        : label(name, area.left + middle, area.top + area.height + 14, 'middle'),
    )
  }
  drawn.append(...drawBars(chart, heights, { area, slot, along, across, isLying }))
  for (const [index, each] of series.entries()) {
    drawn.append(...drawLine(each, heights[index] ?? [], { area, slot, along, across, isLying }))
  }
  return drawn
}

/** Single points have a scale below, too. */
function drawAcross({ ticks, at }: Scale, { left, top, width, height }: Area) {
  // "min2" groups only from five digits on, so a year on this axis stays 2024.
  const figures = new Intl.NumberFormat(shownLanguage(), {
    maximumSignificantDigits: 6,
    useGrouping: 'min2',
  })
  return ticks.flatMap((tick) => {
    const x = left + at(tick) * width
    const line = { x1: x, x2: x, y1: top, y2: top + height, stroke: 'currentColor' }
    return [
      svg('line', { ...line, opacity: 0.14 }),
      label(figures.format(tick), x, top + height + 14, 'middle'),
    ]
  })
}

interface Ground {
  readonly area: Area
  readonly slot: number
  readonly along: (value: number) => number
  readonly across: Scale
  readonly isLying: boolean
}

function drawBars(
  { series, stacking }: Chart,
  heights: Heights,
  ground: Ground,
): readonly SVGElement[] {
  const { area, slot, along, isLying } = ground
  const bars = series.filter(({ kind }) => kind === 'column' || kind === 'bar')
  // Bars fill 66% of a slot and leave 17% on either side. In a slot of 100, two series get 33
  // each, at 17 and 50. Stacked ones share one place and take the full 66.
  const thick = (slot * 0.66) / (stacking === 'none' ? Math.max(1, bars.length) : 1)
  return bars.flatMap((each, place) =>
    (heights[series.indexOf(each)] ?? []).flatMap(([from, to], index) => {
      if (!Number.isFinite(to)) return []
      const offset = index * slot + slot * 0.17 + (stacking === 'none' ? place * thick : 0)
      // A negative value runs the other way from zero, and a rectangle can't have a negative
      // length, so the ends are ordered first.
      const [a, b] = [along(from), along(to)]
      const across = { start: Math.min(a, b), length: Math.abs(a - b) }
      const box = isLying
        ? {
            x: across.start,
            width: across.length,
            y: area.top + area.height - offset - thick,
            height: thick,
          }
        : { x: area.left + offset, width: thick, y: across.start, height: across.length }
      return [svg('rect', { ...box, fill: each.colour })]
    }),
  )
}

function drawLine(
  { kind, colour, across, isLinked }: Series,
  heights: readonly (readonly [number, number])[],
  { area, slot, along, across: scale }: Ground,
): readonly SVGElement[] {
  // Bars return nothing here, which lets the caller pass every series.
  if (kind !== 'line' && kind !== 'area' && kind !== 'points') return []
  const points = heights.flatMap(([from, to], index) => {
    if (!Number.isFinite(to)) return []
    // A point with an x of its own is placed by the scale below; without one it stands in the
    // middle of its slot.
    const own = across[index]
    const x = own === undefined ? (index + 0.5) * slot : scale.at(own) * area.width
    return [{ x: area.left + x, y: along(to), ground: along(from) }]
  })
  if (points.length === 0) return []
  // Gives the part after the `M` of a path, like `0 5L10 8`. Values left out above make no break:
  // their neighbours are joined directly.
  const line = points.map(({ x, y }) => `${x} ${y}`).join('L')
  const path = () => svg('path', { d: `M${line}`, fill: 'none', stroke: colour, 'stroke-width': 2 })
  if (kind === 'line') return [path()]
  if (kind === 'points') {
    const dots = points.map(({ x, y }) => svg('circle', { cx: x, cy: y, r: 3, fill: colour }))
    return isLinked ? [path(), ...dots] : dots
  }
  // An area runs along its values and returns along its lower edge, hence reversed. When stacked,
  // that edge is the top of the series beneath.
  const back = points
    .toReversed()
    .map(({ x, ground }) => `${x} ${ground}`)
    .join('L')
  return [svg('path', { d: `M${line}L${back}Z`, fill: colour, opacity: 0.85 })]
}
