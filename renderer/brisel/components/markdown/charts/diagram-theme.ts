/** A diagram in the colours of the page. */
import { BLACK, contrastRatio, mix, parseHex, type Rgb, toHex } from '../../../../lib/look/colour'
import type { ChartTheme } from './chart-theme'

/** How many things the renderer can tell apart by colour. */
const MOST_COLOURS = 12

const READABLE = 4.5

/** As the browser tells a colour, or as it is written. */
function rgbOf(colour: string): Rgb {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map((channel) =>
    Math.round(Number(channel) * (colour.startsWith('color(') ? 255 : 1)),
  )
  return parseHex(colour) ?? (/^(?:rgb|color\(srgb)/.test(colour) ? [red, green, blue] : BLACK)
}

/** The colour itself, or the nearest one towards the ink on which words in `surface` can be read. */
function readableUnder(colour: Rgb, surface: Rgb, ink: Rgb): Rgb {
  for (let part = 0; part < 1; part += 0.05) {
    const candidate = mix(colour, ink, part)
    if (contrastRatio(candidate, surface) >= READABLE) return candidate
  }
  return ink
}

/** The colours of the page's charts, each of which bears words in `surface`; then stronger ones of them. */
export function diagramColours(theme: ChartTheme): readonly string[] {
  const [surface, ink] = [rgbOf(theme.surface), rgbOf(theme.ink)]
  const base = theme.series.map((colour) => readableUnder(rgbOf(colour), surface, ink))
  const rounds = [0, 0.35, 0.6].flatMap((part) =>
    base.map((colour) => toHex(mix(colour, ink, part))),
  )
  return rounds.slice(0, MOST_COLOURS)
}

const numbered = (name: string, values: readonly string[], first = 0) =>
  Object.fromEntries(values.map((value, at) => [`${name}${at + first}`, value]))

const XY_TEXTS = [
  'titleColor',
  'dataLabelColor',
  'legendTextColor',
  'xAxisTitleColor',
  'xAxisLabelColor',
  'yAxisTitleColor',
  'yAxisLabelColor',
]
const XY_LINES = ['xAxisTickColor', 'xAxisLineColor', 'yAxisTickColor', 'yAxisLineColor']

/** What tells things apart: slices, branches, sections, data. */
function seriesVariables(theme: ChartTheme) {
  const colours = diagramColours(theme)
  const labels = colours.map(() => theme.surface)
  const [first = theme.accent, second, third, fourth, fifth] = colours
  return {
    ...numbered('pie', colours, 1),
    pieOpacity: '1',
    pieStrokeColor: theme.surface2,
    pieOuterStrokeWidth: '0px',
    pieSectionTextColor: theme.surface,
    pieTitleTextColor: theme.ink,
    pieLegendTextColor: theme.ink2,
    ...numbered('cScale', colours),
    ...numbered('cScaleInv', colours),
    ...numbered('cScaleLabel', labels),
    ...numbered('git', colours.slice(0, 8)),
    ...numbered(
      'gitInv',
      colours.slice(0, 8).map(() => theme.ink),
    ),
    ...numbered('gitBranchLabel', labels.slice(0, 8)),
    commitLabelColor: theme.ink2,
    xyChart: {
      ...Object.fromEntries(XY_TEXTS.map((name) => [name, theme.ink2])),
      ...Object.fromEntries(XY_LINES.map((name) => [name, theme.ink3])),
      backgroundColor: 'transparent',
      // Lines lie on bars: neighbours have to differ more than in other charts.
      plotColorPalette: [first, third, second, fifth, fourth].join(','),
    },
    radar: {
      axisColor: theme.ink3,
      axisStrokeWidth: 1,
      axisLabelFontSize: 12,
      curveOpacity: 0.38,
      curveStrokeWidth: 2,
      graticuleColor: theme.ink3,
      graticuleStrokeWidth: 1,
      graticuleOpacity: 0.06,
      legendBoxSize: 12,
      legendFontSize: 12,
    },
  }
}

/** What a plan says of its tasks: done, under way, pressing. */
function planVariables(theme: ChartTheme) {
  const surface = rgbOf(theme.surface)
  const tint = (colour: string) => toHex(mix(surface, rgbOf(colour), 0.22))
  const danger = theme.series.at(-1) ?? theme.accent
  return {
    titleColor: theme.ink,
    gridColor: theme.line,
    sectionBkgColor: theme.surface2,
    sectionBkgColor2: theme.surface2,
    altSectionBkgColor: theme.surface2,
    taskTextColor: theme.ink,
    taskTextDarkColor: theme.ink,
    taskTextOutsideColor: theme.ink2,
    doneTaskBkgColor: theme.surface2,
    doneTaskBorderColor: theme.ink3,
    activeTaskBkgColor: tint(theme.accent),
    activeTaskBorderColor: theme.accent,
    critBkgColor: tint(danger),
    critBorderColor: danger,
    todayLineColor: danger,
  }
}

export const diagramThemeVariables = (theme: ChartTheme) => ({
  darkMode: theme.dark,
  background: theme.surface2,
  fontFamily: theme.fontBody,
  primaryColor: theme.surface,
  primaryTextColor: theme.ink,
  primaryBorderColor: theme.accent,
  secondaryColor: theme.surface2,
  tertiaryColor: theme.surface2,
  lineColor: theme.ink3,
  textColor: theme.ink2,
  mainBkg: theme.surface,
  nodeBorder: theme.accent,
  clusterBkg: theme.surface2,
  clusterBorder: theme.line,
  edgeLabelBackground: theme.surface2,
  actorBkg: theme.surface,
  actorBorder: theme.accent,
  actorTextColor: theme.ink,
  signalColor: theme.ink3,
  signalTextColor: theme.ink2,
  noteBkgColor: theme.surface2,
  noteTextColor: theme.ink2,
  noteBorderColor: theme.line,
  ...seriesVariables(theme),
  ...planVariables(theme),
})

/** What the renderer's own styles get wrong, or draw in colours that can't be set. */
export const diagramStyles = ({ ink, ink3, line }: ChartTheme): string => `
  .mindmap-node > .label[transform^="translate(0,"] text { text-anchor: middle }
  .lineWrapper line { stroke: ${ink3} }
  .grid .tick line { stroke: ${line} }
  .grid:has(.tick:nth-of-type(8)) .tick:nth-of-type(even) text { display: none }
  .grid:has(.tick:nth-of-type(17)) .tick:not(:nth-of-type(4n + 1)) text { display: none }
  .cluster[class*="section-"] > rect { fill: ${line}; stroke: ${line} }
  .cluster[class*="section-"] text { fill: ${ink} }
`
