import { alphaOf, asHex, mix, toRgb, withLight, withSaturation, type Hex } from '../colours'
import { attribute, childOf, childrenOf, numberOf } from '../xml'
import type { Theme } from './deck'
import type { PictureSource } from './picture-source'

/** A few names that programs write in place of figures. */
const NAMED: Readonly<Record<string, Hex>> = {
  black: '000000',
  white: 'FFFFFF',
  red: 'FF0000',
  green: '008000',
  blue: '0000FF',
  yellow: 'FFFF00',
  gray: '808080',
}

const toPart = (element: Element): number => numberOf(element, 'val') / 100_000

/** Each changes the colour before it, in the order of the file. */
function change(hex: Hex, by: Element): Hex {
  const part = toPart(by)
  switch (by.localName) {
    case 'lumMod':
      return withLight(hex, (light) => light * part)
    case 'lumOff':
      return withLight(hex, (light) => light + part)
    case 'satMod':
      return withSaturation(hex, (saturation) => saturation * part)
    case 'satOff':
      return withSaturation(hex, (saturation) => saturation + part)
    case 'shade':
      return mix('000000', hex, part)
    case 'tint':
      return mix('FFFFFF', hex, part)
    default:
      return hex
  }
}

/**
 * @param holder of one colour, such as a solid fill
 * @param own what "the shape's own colour" means in a theme's format
 */
export function colourIn(holder: Element | undefined, theme: Theme, own?: Element): string {
  const [colour] = childrenOf(holder).filter(({ localName }) => localName.endsWith('Clr'))
  if (!colour) return ''
  const value = attribute(colour, 'val')
  if (value === 'phClr') return colourIn(own, theme)
  const name = theme.names.get(value) ?? value
  const hex =
    asHex(attribute(colour, 'lastClr')) ??
    (colour.localName === 'srgbClr' ? asHex(value) : undefined) ??
    theme.colours.get(name) ??
    NAMED[value]
  if (!hex) return ''
  const [red, green, blue] = toRgb(childrenOf(colour).reduce(change, hex))
  const alpha = alphaOf(colour)
  return alpha === 1 ? `rgb(${red} ${green} ${blue})` : `rgb(${red} ${green} ${blue} / ${alpha})`
}

function gradient(fill: Element, theme: Theme, own: Element | undefined): string {
  const stops = childrenOf(childOf(fill, 'gsLst'))
    .map((stop) => ({ at: numberOf(stop, 'pos') / 1000, colour: colourIn(stop, theme, own) }))
    .toSorted((a, b) => a.at - b.at)
    .map(({ at, colour }) => `${colour || 'transparent'} ${at}%`)
  if (stops.length === 0) return ''
  if (stops.length === 1) stops.push(...stops)
  if (childOf(fill, 'path')) return `radial-gradient(${stops.join()})`
  // Drawings turn clockwise from the right, style sheets from the top.
  const angle = (numberOf(childOf(fill, 'lin'), 'ang') || 0) / 60_000 + 90
  return `linear-gradient(${angle}deg, ${stops.join()})`
}

const FILLS = ['noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill']

export const fillIn = (holder: Element | null | undefined): Element | undefined =>
  childrenOf(holder).find(({ localName }) => FILLS.includes(localName))

export interface Paints {
  readonly theme: Theme
  readonly pictures: PictureSource
}

/** A fill as the value of a `background`. Empty for none. */
export function backgroundOf(
  fill: Element | undefined,
  { theme, pictures }: Paints,
  own?: Element,
): string {
  if (!fill) return ''
  switch (fill.localName) {
    case 'solidFill':
      return colourIn(fill, theme, own)
    case 'gradFill':
      return gradient(fill, theme, own)
    case 'pattFill':
      return colourIn(childOf(fill, 'bgClr'), theme, own)
    case 'blipFill': {
      const address = pictures.addressOf(childOf(fill, 'blip'))
      if (!address) return ''
      return childOf(fill, 'tile') ? `url("${address}")` : `url("${address}") 0 0 / 100% 100%`
    }
    default:
      return ''
  }
}

/** The theme's format that a shape names by number, from 1 on. */
export function themeFormat(theme: Theme, list: string, index: number): Element | undefined {
  return childrenOf(childOf(theme.formats, list))[index - 1]
}
