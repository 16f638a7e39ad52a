/*
 * Finds the fill of a shape, line or theme format and turns it into a CSS background, where an
 * empty string means none. Formats of the theme take the same way as a shape's own fills, with the
 * reference that named them passed along for their colours.
 */
import { colourIn } from '../drawing-colours'
import { childOf, childrenOf, numberOf } from '../xml'
import type { Theme } from './deck'
import type { PictureSource } from '../picture-source'

function gradient(fill: Element, theme: Theme, own: Element | undefined): string {
  // Positions are thousandths of a percent, so 50,000 is 50%. They are sorted because CSS moves a
  // stop that lies before an earlier one up to it.
  const stops = childrenOf(childOf(fill, 'gsLst'))
    .map((stop) => ({ at: numberOf(stop, 'pos') / 1000, colour: colourIn(stop, theme, own) }))
    .toSorted((a, b) => a.at - b.at)
    .map(({ at, colour }) => `${colour || 'transparent'} ${at}%`)
  if (stops.length === 0) return ''
  // A CSS gradient needs two stops, so a single one is doubled and gives an even colour.
  if (stops.length === 1) stops.push(...stops)
  if (childOf(fill, 'path')) return `radial-gradient(${stops.join()})`
  // Drawings turn clockwise from the right, style sheets from the top.
  const angle = (numberOf(childOf(fill, 'lin'), 'ang') || 0) / 60_000 + 90
  // An angle of 5,400,000 is 90 degrees and becomes 180deg, from top to bottom.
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
  // Index 0 asks for place -1 and gives undefined, the same as a number past the end.
  return childrenOf(childOf(theme.formats, list))[index - 1]
}
