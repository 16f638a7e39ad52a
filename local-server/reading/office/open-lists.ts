import { numberText } from './number-text'
import { elements } from '../xml'

interface Level {
  readonly isNumbered: boolean
  readonly format: string
  readonly before: string
  readonly after: string
  /** How many levels its numbers name: 2 for "3.1". */
  readonly shown: number
  readonly start: number
}

const levelOf = (
  { attribute }: ReturnType<typeof elements>[number],
  isNumbered: boolean,
): Level => ({
  isNumbered: isNumbered && attribute('style:num-format') !== '',
  format: attribute('style:num-format'),
  before: attribute('style:num-prefix'),
  after: attribute('style:num-suffix'),
  shown: Number(attribute('text:display-levels')) || 1,
  start: Number(attribute('text:start-value')) || 1,
})

function levelsIn(xml: string): ReadonlyMap<number, Level> {
  const found = ['number', 'bullet'].flatMap((kind) =>
    elements(xml, `list-level-style-${kind}`).map((element): [number, Level] => [
      Number(element.attribute('text:level')) - 1,
      levelOf(element, kind === 'number'),
    ]),
  )
  return new Map(found)
}

export interface OpenLists {
  /** A list begins that doesn't count on. */
  readonly begin: (style: string) => void
  /** What stands before the next item: a dash or its number. */
  readonly next: (style: string, level: number) => string
}

/** The lists of an open document, by the styles that tell how they count. */
export function openLists(xml: string): OpenLists {
  const styles = new Map(
    elements(xml, 'list-style').map(({ attribute, content }) => [
      attribute('style:name'),
      levelsIn(content),
    ]),
  )
  const counts = new Map<string, readonly number[]>()
  return {
    begin: (style) => void counts.delete(style),
    next(style, level) {
      const levels = styles.get(style)
      const own = levels?.get(level)
      if (!own?.isNumbered) return '-'
      const before = counts.get(style) ?? []
      const startOf = (at: number) => levels?.get(at)?.start ?? 1
      const count = (before[level] ?? own.start - 1) + 1
      const all = [...Array.from({ length: level }, (_, at) => before[at] ?? startOf(at)), count]
      counts.set(style, all)
      const numbers = all.map((number, at) => numberText(number, levels?.get(at)?.format ?? '1'))
      return `${own.before}${numbers.slice(-own.shown).join('.')}${own.after}`
    },
  }
}
