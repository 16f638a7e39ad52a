import { attribute, childOf, within } from '../xml'
import type { Slide } from './deck'

/** What a placeholder takes from its layout and master, from the nearest to the farthest. */
export interface Inherited {
  readonly shapes: readonly Element[]
  /** How text looks level by level, nearest first. */
  readonly textStyles: readonly Element[]
}

const placeholderOf = (shape: Element): Element | undefined =>
  [...shape.children]
    .filter(({ localName }) => localName.startsWith('nv'))
    .map((names) => childOf(names, 'nvPr', 'ph'))[0]

export const isPlaceholder = (shape: Element): boolean => placeholderOf(shape) !== undefined

/** Titles come in two kinds, and a body is what has no other. */
const TITLES = ['title', 'ctrTitle']
const kindOf = (placeholder: Element): string => attribute(placeholder, 'type') || 'body'
const isSameKind = (a: string, b: string): boolean =>
  a === b || (TITLES.includes(a) && TITLES.includes(b)) || (a === 'subTitle' && b === 'body')

function findTwin(root: Element | undefined, placeholder: Element): Element | undefined {
  const others = within(root, 'sp').flatMap((shape) => {
    const other = placeholderOf(shape)
    return other ? [{ shape, other }] : []
  })
  const index = attribute(placeholder, 'idx')
  const byIndex = index && others.find(({ other }) => attribute(other, 'idx') === index)
  const kind = kindOf(placeholder)
  return (byIndex || others.find(({ other }) => isSameKind(kind, kindOf(other))))?.shape
}

export function inheritedBy(shape: Element, slide: Slide): Inherited {
  const placeholder = placeholderOf(shape)
  const inLayout = placeholder && findTwin(slide.layout?.root, placeholder)
  const inMaster = placeholder && findTwin(slide.master?.root, placeholder)
  const shapes = [inLayout, inMaster].filter((twin) => twin !== undefined)
  const kind = placeholder ? kindOf(placeholder) : ''
  const styles = childOf(slide.master?.root, 'txStyles')
  const style = TITLES.includes(kind)
    ? 'titleStyle'
    : /^(?:body|subTitle|obj|tbl|chart|dgm|media|pic|clipArt)$/.test(kind)
      ? 'bodyStyle'
      : 'otherStyle'
  const textStyles = [
    ...[shape, ...shapes].map((each) => childOf(each, 'txBody', 'lstStyle')),
    childOf(styles, style),
    slide.deck.defaultText,
  ]
  return { shapes, textStyles: textStyles.filter((each) => each !== undefined) }
}
