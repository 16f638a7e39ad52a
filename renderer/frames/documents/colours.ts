import { attribute, childOf, childrenOf, numberOf } from './xml'

/** Colours of office documents, as six hexadecimal digits in capitals. */
export type Hex = string

/** The document's own colours, by the names that its parts give them. */
export type ThemeColours = ReadonlyMap<string, Hex>

const STANDARD: readonly (readonly [string, Hex])[] = [
  ['lt1', 'FFFFFF'],
  ['dk1', '000000'],
  ['lt2', 'E7E6E6'],
  ['dk2', '44546A'],
  ['accent1', '4472C4'],
  ['accent2', 'ED7D31'],
  ['accent3', 'A5A5A5'],
  ['accent4', 'FFC000'],
  ['accent5', '5B9BD5'],
  ['accent6', '70AD47'],
  ['hlink', '0563C1'],
  ['folHlink', '954F72'],
]
/** Sheets name theme colours by their place in this row. */
export const THEME_ORDER = STANDARD.map(([name]) => name)

export const asHex = (value: string): Hex | undefined =>
  /^(?:[\da-f]{2})?([\da-f]{6})$/i.exec(value)?.[1]?.toUpperCase()

export function readThemeColours(theme: Element | undefined): ThemeColours {
  const scheme = childOf(theme, 'themeElements', 'clrScheme')
  const own = childrenOf(scheme).flatMap((entry): readonly (readonly [string, Hex])[] => {
    const [value] = childrenOf(entry)
    const hex = asHex(attribute(value, 'lastClr')) ?? asHex(attribute(value, 'val'))
    return hex ? [[entry.localName, hex]] : []
  })
  return new Map([...STANDARD, ...own])
}

type Triple = readonly [number, number, number]

export const toRgb = (hex: Hex): Triple => {
  const value = Number.parseInt(hex, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}
export const toHex = (rgb: Triple): Hex =>
  rgb
    .map((part) =>
      Math.round(Math.min(255, Math.max(0, part)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
    .toUpperCase()

/** Hue in sixths of the circle, saturation and lightness from 0 to 1. */
function toHsl(hex: Hex): Triple {
  const [red, green, blue] = toRgb(hex).map((part) => part / 255) as unknown as Triple
  const most = Math.max(red, green, blue)
  const least = Math.min(red, green, blue)
  const range = most - least
  const light = (most + least) / 2
  if (range === 0) return [0, 0, light]
  const hue =
    most === red
      ? (green - blue) / range + 6
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4
  return [hue % 6, range / (1 - Math.abs(2 * light - 1)), light]
}

function fromHsl([hue, saturation, light]: Triple): Hex {
  const reach = saturation * Math.min(light, 1 - light)
  const part = (shift: number) => {
    const at = (shift + hue * 2) % 12
    return 255 * (light - reach * Math.max(-1, Math.min(at - 3, 9 - at, 1)))
  }
  return toHex([part(0), part(8), part(4)])
}

const within01 = (value: number) => Math.min(1, Math.max(0, value))

/** Changes what people call a colour's brightness, and leaves its hue. */
export function withLight(hex: Hex, change: (light: number) => number): Hex {
  const [hue, saturation, light] = toHsl(hex)
  return fromHsl([hue, saturation, within01(change(light))])
}
export function withSaturation(hex: Hex, change: (saturation: number) => number): Hex {
  const [hue, saturation, light] = toHsl(hex)
  return fromHsl([hue, within01(change(saturation)), light])
}

/** Sheets make a theme's colour lighter (above 0) or darker (below). */
export const withTint = (hex: Hex, tint: number): Hex =>
  Number.isNaN(tint) || tint === 0
    ? hex
    : withLight(hex, (light) => (tint < 0 ? light * (1 + tint) : light + (1 - light) * tint))

export const mix = (hex: Hex, other: Hex, part: number): Hex => {
  const [red, green, blue] = toRgb(other)
  const [r, g, b] = toRgb(hex)
  return toHex([r + (red - r) * part, g + (green - g) * part, b + (blue - b) * part])
}

/** How bright a colour looks, from 0 to 1. */
export function brightness(hex: Hex): number {
  const [red, green, blue] = toRgb(hex)
  return (red * 0.299 + green * 0.587 + blue * 0.114) / 255
}

/** The `alpha` of a drawing's colour, 1 without one. */
export const alphaOf = (colour: Element | undefined): number => {
  const alpha = numberOf(childOf(colour, 'alpha'), 'val')
  return Number.isNaN(alpha) ? 1 : within01(alpha / 100_000)
}
