/*
 * Works out where shapes lie on a slide, in pixels, through groups inside groups. A shape's own
 * numbers become a Frame by way of a Placement, which is ON_SLIDE outside of groups. The Frame of
 * a group gives the Placement for its children, so groups have to be resolved from the outside in.
 * The last step writes position, size and turn to an element, but not the two flips.
 */
import { attribute, childOf, numberOf } from '../xml'
import { toPixels } from './deck'

/** Where a shape lies on its slide, in pixels. */
export interface Frame {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** In degrees, clockwise. */
  readonly turn: number
  readonly isMirrored: boolean
  readonly isUpsideDown: boolean
}

/** How the shapes of a group lie on the slide. */
export interface Placement {
  readonly x: number
  readonly y: number
  readonly scaleX: number
  readonly scaleY: number
}

export const ON_SLIDE: Placement = { x: 0, y: 0, scaleX: 1, scaleY: 1 }

const pairOf = (element: Element | undefined, a: string, b: string): readonly [number, number] => [
  toPixels(numberOf(element, a) || 0),
  toPixels(numberOf(element, b) || 0),
]

export function readFrame(xfrm: Element | undefined, placement: Placement): Frame | null {
  const offset = childOf(xfrm, 'off')
  const extent = childOf(xfrm, 'ext')
  if (!offset || !extent) return null
  const [x, y] = pairOf(offset, 'x', 'y')
  const [width, height] = pairOf(extent, 'cx', 'cy')
  return {
    x: placement.x + x * placement.scaleX,
    y: placement.y + y * placement.scaleY,
    width: width * placement.scaleX,
    height: height * placement.scaleY,
    turn: (numberOf(xfrm, 'rot') || 0) / 60_000,
    isMirrored: /^(?:1|true)$/.test(attribute(xfrm, 'flipH')),
    isUpsideDown: /^(?:1|true)$/.test(attribute(xfrm, 'flipV')),
  }
}

/** Shapes of a group are measured in the group's own units. */
export function placementIn(xfrm: Element | undefined, frame: Frame): Placement {
  const [x, y] = pairOf(childOf(xfrm, 'chOff'), 'x', 'y')
  const [width, height] = pairOf(childOf(xfrm, 'chExt'), 'cx', 'cy')
  // A group 200 pixels wide that counts 100 across gives a scale of 2. With its frame at 50 and a
  // child offset of 10, x is 50 - 10 * 2 = 30, so a child at 10 lands on 30 + 20 = 50, the left
  // edge. An extent of 0 keeps the scale at 1 and avoids a division by zero.
  const scaleX = width > 0 ? frame.width / width : 1
  const scaleY = height > 0 ? frame.height / height : 1
  return { x: frame.x - x * scaleX, y: frame.y - y * scaleY, scaleX, scaleY }
}

export function place(element: HTMLElement, frame: Frame): void {
  const { style } = element
  style.left = `${frame.x}px`
  style.top = `${frame.y}px`
  style.width = `${frame.width}px`
  style.height = `${frame.height}px`
  if (frame.turn) style.rotate = `${frame.turn}deg`
}
