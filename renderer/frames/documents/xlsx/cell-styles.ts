import { getFormatFromId, isDateFormat } from 'numfmt'
import {
  asHex,
  brightness,
  THEME_ORDER,
  withLight,
  withTint,
  type Hex,
  type ThemeColours,
} from '../colours'
import { attribute, childOf, childrenOf, isOn, numberOf } from '../xml'

export interface CellStyle {
  /** The file's own. Without one, the number names one that every program knows. */
  readonly format: string | undefined
  readonly formatId: number
  readonly isDate: boolean
  /** Declarations for the cell's element. Empty for a plain cell. */
  readonly css: string
  readonly align: string
  readonly isBold: boolean
  /** Of its letters, in pixels. */
  readonly size: number
  readonly wraps: boolean
}

/** An old list of colours that sheets still name by number. */
const INDEXED = `
  000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF
  000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF
  800000 008000 000080 808000 800080 008080 C0C0C0 808080
  9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF
  000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF
  00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99
  3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696
  003366 339966 003300 333300 993300 993366 333399 333333`
  .trim()
  .split(/\s+/)

/** Below this brightness people write in white. */
const DARK = 0.45

function colourOf(element: Element | undefined, theme: ThemeColours): Hex | undefined {
  if (!element) return undefined
  const tint = numberOf(element, 'tint')
  const named = theme.get(THEME_ORDER[numberOf(element, 'theme')] ?? '')
  const own = asHex(attribute(element, 'rgb')) ?? named ?? INDEXED[numberOf(element, 'indexed')]
  return own && withTint(own, tint)
}

/** Light fills turn dark with the app, until its light words can be read on them. */
function darkFill(hex: Hex): Hex {
  let dark = withLight(hex, (light) => 0.42 - light * 0.24)
  while (brightness(dark) > 0.33) dark = withLight(dark, (light) => light * 0.85)
  return dark
}
const fillOf = (hex: Hex): string =>
  `light-dark(#${hex}, #${brightness(hex) < DARK ? hex : darkFill(hex)})`

/** Words on a fill keep their contrast to it, others to the app's surface. */
function inkOf(font: Hex | undefined, fill: Hex | undefined): string {
  if (fill && brightness(fill) < DARK) return `#${font ?? '000000'}`
  if (!font || font === '000000') return fill ? 'light-dark(#000000, var(--ink))' : ''
  const dark = brightness(font) > 0.55 ? font : withLight(font, (light) => 0.82 - light * 0.3)
  return `light-dark(#${font}, #${dark})`
}

const LINES: Readonly<Record<string, number>> = { medium: 2, thick: 3, double: 2, mediumDashed: 2 }

/** Lines take the place of the grid's own: those above and to the left belong to the neighbours. */
function bordersOf(border: Element | undefined, theme: ThemeColours): string {
  const shadows: string[] = []
  const own: string[] = []
  for (const side of ['top', 'left', 'right', 'bottom']) {
    const line = childOf(border, side)
    const style = attribute(line, 'style')
    if (!style || style === 'none') continue
    const ink = inkOf(colourOf(childOf(line, 'color'), theme), undefined) || 'var(--ink-3)'
    const width = LINES[style] ?? 1
    if (side === 'top') shadows.push(`0 -${width}px ${ink}`)
    else if (side === 'left') shadows.push(`-${width}px 0 ${ink}`)
    else own.push(`border-${side}:${width}px solid ${ink};`)
  }
  return own.join('') + (shadows.length > 0 ? `box-shadow:${shadows.join()};` : '')
}

/** A sheet's usual size is the app's own; others keep their proportion to it. */
const USUAL_SIZE = 13

function sizeOf(font: Element | undefined): number {
  const points = numberOf(childOf(font, 'sz'), 'val')
  return points > 12 || points < 9 ? Math.min(40, Math.round(points * 1.18)) : USUAL_SIZE
}

function fontCss(font: Element | undefined, theme: ThemeColours, fill: Hex | undefined): string {
  const lines = [
    isOn(childOf(font, 'u')) && 'underline',
    isOn(childOf(font, 'strike')) && 'line-through',
  ].filter(Boolean)
  const size = sizeOf(font)
  const ink = inkOf(colourOf(childOf(font, 'color'), theme), fill)
  return [
    isOn(childOf(font, 'b')) && 'font-weight:600;',
    isOn(childOf(font, 'i')) && 'font-style:italic;',
    lines.length > 0 && `text-decoration:${lines.join(' ')};`,
    size !== USUAL_SIZE && `font-size:${size}px;line-height:1.3;`,
    ink && `color:${ink};`,
  ]
    .filter(Boolean)
    .join('')
}

const VERTICAL: Readonly<Record<string, string>> = { top: 'top', center: 'middle' }

interface StyleParts {
  readonly fonts: readonly Element[]
  readonly fills: readonly (Hex | undefined)[]
  readonly borders: readonly Element[]
  readonly formats: ReadonlyMap<number, string>
  readonly theme: ThemeColours
}

function readStyle(xf: Element, parts: StyleParts): CellStyle {
  const alignment = childOf(xf, 'alignment')
  const fill = parts.fills[numberOf(xf, 'fillId')]
  const formatId = numberOf(xf, 'numFmtId') || 0
  const format = parts.formats.get(formatId)
  const font = parts.fonts[numberOf(xf, 'fontId')]
  const vertical = VERTICAL[attribute(alignment, 'vertical')]
  const indent = numberOf(alignment, 'indent')
  const css = [
    fill && `background:${fillOf(fill)};`,
    fontCss(font, parts.theme, fill),
    bordersOf(parts.borders[numberOf(xf, 'borderId')], parts.theme),
    vertical && `vertical-align:${vertical};`,
    indent > 0 && `padding-inline:${12 + Math.min(indent, 15) * 9}px;`,
  ]
  return {
    format,
    formatId,
    isDate: isDateFormat(format ?? getFormatFromId(formatId) ?? ''),
    isBold: isOn(childOf(font, 'b')),
    size: sizeOf(font),
    css: css.filter(Boolean).join(''),
    align: attribute(alignment, 'horizontal'),
    wraps: /^(?:1|true)$/.test(attribute(alignment, 'wrapText')),
  }
}

/** What the cells of a workbook can look like, in the order in which they name it. */
export function readCellStyles(
  styles: Element | undefined,
  theme: ThemeColours,
  longestFormat: number,
): readonly CellStyle[] {
  const formats = childrenOf(childOf(styles, 'numFmts')).map((entry) => {
    const code = attribute(entry, 'formatCode')
    return [numberOf(entry, 'numFmtId'), code.length > longestFormat ? 'General' : code] as const
  })
  const parts: StyleParts = {
    fonts: childrenOf(childOf(styles, 'fonts')),
    fills: childrenOf(childOf(styles, 'fills')).map((entry) => {
      const pattern = childOf(entry, 'patternFill')
      const colour = colourOf(childOf(pattern, 'fgColor'), theme)
      return attribute(pattern, 'patternType') === 'solid' && colour !== 'FFFFFF'
        ? colour
        : undefined
    }),
    borders: childrenOf(childOf(styles, 'borders')),
    formats: new Map(formats),
    theme,
  }
  return childrenOf(childOf(styles, 'cellXfs')).map((xf) => readStyle(xf, parts))
}
