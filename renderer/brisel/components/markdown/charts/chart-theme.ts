/*
 * Reads the look of the page into a plain theme, tells charts when that look changes, and lays the
 * theme under a chart's config. The drawing components read the theme afresh for each drawing and
 * list the version among their effect's dependencies, so a new version makes them draw again. The
 * version, the set of listeners and one observer are shared by all charts on the page. Config
 * objects are copied on the way, not changed.
 */
import { useSyncExternalStore } from 'react'
import { asList, asRecord, type JsonRecord } from '../../../../../shared/json'

const COLOURS = {
  ink: ['--ink', '#0E0F10'],
  ink2: ['--ink-2', '#3A3D40'],
  ink3: ['--ink-3', '#6B6F73'],
  line: ['--line', '#E4E4E1'],
  surface: ['--surface', '#FFFFFF'],
  surface2: ['--surface-2', '#F4F4F4'],
  accent: ['--accent', '#1F9CB0'],
} as const

/**
 * The order counts: datasets take these from the top, and diagram-theme takes the last one for
 * pressing tasks.
 */
const SERIES = [
  ['--accent', '#1F9CB0'],
  ['--sage-500', '#5D9287'],
  ['--warn', '#B45309'],
  ['--frost-500', '#7D95A1'],
  ['--danger', '#B91C1C'],
] as const

export type ChartTheme = Readonly<Record<keyof typeof COLOURS, string>> & {
  readonly fontBody: string
  readonly fontMono: string
  readonly series: readonly string[]
  readonly dark: boolean
}

type ReadColour = (source: readonly [property: string, fallback: string]) => string

function themeWith(
  colour: ReadColour,
  font: (property: string) => string,
  dark: boolean,
): ChartTheme {
  const names = Object.keys(COLOURS) as readonly (keyof typeof COLOURS)[]
  const colours = Object.fromEntries(names.map((name) => [name, colour(COLOURS[name])]))
  return {
    ...(colours as Record<keyof typeof COLOURS, string>),
    fontBody: font('--font-body') || 'sans-serif',
    fontMono: font('--font-mono') || 'monospace',
    series: SERIES.map(colour),
    dark,
  }
}

/** The page's colours as plain values: a canvas knows no custom properties. */
export function readChartTheme(element: HTMLElement | null = document.body): ChartTheme {
  // Only null gets here; undefined takes the body by default. Without an element there is nothing
  // to measure, so the fallbacks are used and the theme is light.
  if (!element)
    return themeWith(
      ([, fallback]) => fallback,
      () => '',
      false,
    )
  // The browser resolves a custom property only where it is used. So each one is set as the colour
  // of a hidden element, and the computed colour is read back.
  const probe = document.createElement('span')
  probe.hidden = true
  // Where the system sets the colours, charts keep the page's own.
  probe.style.forcedColorAdjust = 'none'
  element.append(probe)
  try {
    const style = getComputedStyle(probe)
    return themeWith(
      ([property, fallback]) => {
        // Cleared first, so that no colour read before can linger. The computed style is live, so
        // one object serves all the reads.
        probe.style.color = ''
        probe.style.color = `var(${property}, ${fallback})`
        return style.color || fallback
      },
      (property) => getComputedStyle(element).getPropertyValue(property).trim(),
      element.dataset['theme'] === 'dark',
    )
  } finally {
    probe.remove()
  }
}

let themeVersion = 0
const redrawers = new Set<() => void>()
let observer: MutationObserver | null = null

function subscribe(redraw: () => void): () => void {
  redrawers.add(redraw)
  if (!observer) {
    observer = new MutationObserver(() => {
      // Raised before the listeners are called: React compares the number then, and would skip the
      // redraw if it were still the old one.
      themeVersion += 1
      for (const each of redrawers) each()
    })
    // Watches the attributes of the body alone. The probe that readChartTheme adds there is a
    // child, so reading the theme does not set off another redraw.
    observer.observe(document.body, { attributeFilter: ['data-theme', 'data-skin', 'style'] })
  }
  return () => {
    redrawers.delete(redraw)
    // The last chart to leave stops the observer, and the next to come starts a new one. The
    // version is kept.
    if (redrawers.size > 0) return
    observer?.disconnect()
    observer = null
  }
}

/** A number that grows with each change of the page's look. */
export const useThemeVersion = (): number => useSyncExternalStore(subscribe, () => themeVersion)

const ROUND_TYPES: readonly unknown[] = ['pie', 'doughnut', 'polarArea']

/** How much of the colour an area keeps: what lies behind it stays in sight. */
const AREA_ALPHA = '38%'

/** Fills an area below its line see-through; its points and its place in the legend keep the colour. */
function asArea(dataset: JsonRecord, type: unknown, colour: string | undefined): JsonRecord {
  // A radar is filled unless it says otherwise, a line only if it asks.
  const { fill = type === 'radar' ? 'start' : false } = dataset
  const isArea = (type === 'radar' || type === 'line') && fill !== false && fill !== null
  if (!isArea || dataset['backgroundColor'] !== undefined) return {}
  const tint = `color-mix(in srgb, ${colour} ${AREA_ALPHA}, transparent)`
  // The fields of a fill given as a record come last, so its own target and colours win.
  return { fill: { target: fill, above: tint, below: tint, ...asRecord(fill) } }
}

/** Draws a chart in the colours of the page, where it asks for none of its own. */
export function themeChartConfig(config: JsonRecord, theme: ChartTheme): JsonRecord {
  const data = asRecord(config['data'])
  // The pixel ratio is taken out, so a spec can't set the resolution of the canvas.
  const { devicePixelRatio: _, ...options } = asRecord(config['options'])
  // Starts over after the last colour: with five of them, index 5 gets the first again.
  const colourOf = (index: number): string | undefined => theme.series[index % theme.series.length]

  const datasets = asList(data['datasets']).map((set, index) => {
    const dataset = asRecord(set)
    const points = asList(dataset['data'])
    // In a mixed chart a dataset's own type goes before that of the chart.
    const type = dataset['type'] ?? config['type']
    // Round charts need a colour for each slice, others one for each dataset.
    const colours = ROUND_TYPES.includes(type)
      ? { backgroundColor: points.map((_, at) => colourOf(at)), borderColor: theme.surface }
      : { backgroundColor: colourOf(index), borderColor: colourOf(index) }
    // Lines lie on the bars that are listed before them.
    const order = type === 'line' && { order: -1 }
    // Later entries win: the dataset overrides the page's colours and order, but the tinted fill
    // must come after it to replace its plain one.
    return { ...colours, ...order, ...dataset, ...asArea(dataset, type, colourOf(index)) }
  })
  const scales = Object.entries(asRecord(options['scales'])).map(([name, value]) => {
    const scale = asRecord(value)
    return [
      name,
      {
        ...scale,
        grid: { color: theme.line, ...asRecord(scale['grid']) },
        ticks: { color: theme.ink3, ...asRecord(scale['ticks']) },
        title: { color: theme.ink3, ...asRecord(scale['title']) },
      },
    ] as const
  })
  // The spec may override the text and border colours, but not the two sizing options that follow
  // it: the chart has to fit its box.
  return {
    ...config,
    data: { ...data, datasets },
    options: {
      color: theme.ink2,
      borderColor: theme.line,
      ...options,
      responsive: true,
      maintainAspectRatio: false,
      font: { family: theme.fontBody, ...asRecord(options['font']) },
      ...(scales.length > 0 && { scales: Object.fromEntries(scales) }),
    },
  }
}
