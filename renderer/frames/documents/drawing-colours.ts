import {
  alphaOf,
  asHex,
  mix,
  toRgb,
  withLight,
  withSaturation,
  type Hex,
  type ThemeColours,
} from './colours'
import { attribute, childrenOf, numberOf } from './xml'

export interface DrawingColours {
  readonly colours: ThemeColours
  /** Other names of the theme's colours, such as "tx1". */
  readonly names: ReadonlyMap<string, string>
}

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
export function colourIn(
  holder: Element | undefined,
  theme: DrawingColours,
  own?: Element,
): string {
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
