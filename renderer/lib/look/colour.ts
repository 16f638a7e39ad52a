/** Colours as numbers: mixing them, and how readable one is on another. */

/** Red, green and blue, whole numbers from 0 to 255: what is measured is what is drawn. */
export type Rgb = readonly [red: number, green: number, blue: number]

export const BLACK: Rgb = [0, 0, 0]
export const WHITE: Rgb = [255, 255, 255]

export const isHexColour = (text: unknown): text is string =>
  typeof text === 'string' && /^#[0-9a-f]{6}$/i.test(text)

export function parseHex(text: string | null | undefined): Rgb | null {
  if (!isHexColour(text)) return null
  const value = Number.parseInt(text.slice(1), 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

export const toHex = (colour: Rgb): string =>
  `#${colour.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`

export const withAlpha = (colour: Rgb, alpha: number): string =>
  `rgb(${colour.join(' ')} / ${alpha})`

/** @param part 0 gives the first colour, 1 the other */
export const mix = ([r, g, b]: Rgb, other: Rgb, part: number): Rgb => [
  Math.round(r + (other[0] - r) * part),
  Math.round(g + (other[1] - g) * part),
  Math.round(b + (other[2] - b) * part),
]

/** Hue in degrees; saturation and lightness from 0 to 1. */
export interface Hsl {
  readonly hue: number
  readonly saturation: number
  readonly lightness: number
}

export function toHsl(colour: Rgb): Hsl {
  const [r, g, b] = [colour[0] / 255, colour[1] / 255, colour[2] / 255]
  const max = Math.max(r, g, b)
  const spread = max - Math.min(r, g, b)
  const lightness = max - spread / 2
  if (spread === 0) return { hue: 0, saturation: 0, lightness }
  const sixth =
    max === r ? ((g - b) / spread + 6) % 6 : max === g ? (b - r) / spread + 2 : (r - g) / spread + 4
  const saturation = spread / (1 - Math.abs(2 * lightness - 1))
  return { hue: sixth * 60, saturation, lightness }
}

export function fromHsl({ hue, saturation, lightness }: Hsl): Rgb {
  const strength = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number): number => {
    const at = (offset + hue / 30) % 12
    const value = lightness - strength * Math.max(-1, Math.min(at - 3, 9 - at, 1))
    return Math.round(255 * value)
  }
  return [channel(0), channel(8), channel(4)]
}

/** As WCAG 2 defines it, from 0 to 1. */
export function luminance(colour: Rgb): number {
  const linear = (channel: number): number => {
    const value = channel / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(colour[0]) + 0.7152 * linear(colour[1]) + 0.0722 * linear(colour[2])
}

/** From 1, the same, to 21, black on white. */
export function contrastRatio(one: Rgb | string, other: Rgb | string): number {
  const light = (colour: Rgb | string): number =>
    luminance(typeof colour === 'string' ? (parseHex(colour) ?? BLACK) : colour)
  const [a, b] = [light(one), light(other)]
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
}
