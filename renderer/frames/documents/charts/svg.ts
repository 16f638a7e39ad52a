/**
 * Describes the rectangle that charts are drawn into, and makes their elements in the SVG
 * namespace, without which a browser would not draw them as graphics.
 */
export interface Area {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

const SVG = 'http://www.w3.org/2000/svg'

export function svg(
  name: string,
  attributes: Readonly<Record<string, string | number>> = {},
  ...children: readonly (Node | string)[]
): SVGElement {
  const element = document.createElementNS(SVG, name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value))
  element.append(...children)
  return element
}
