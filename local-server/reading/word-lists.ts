import { elements } from './xml'

/** What stands before an item of a list at a depth: "-" or its number. Each answer counts on. */
export type MarkOf = (list: string, level: number) => string

interface Level {
  readonly format: string
  readonly start: number
}

interface List {
  readonly levels: readonly Level[]
  counts: readonly number[]
}

const valueOf = (xml: string, name: string) => elements(xml, name)[0]?.attribute('w:val') ?? ''

const levelsOf = (xml: string): readonly Level[] =>
  elements(xml, 'lvl').map(({ content }) => ({
    format: valueOf(content, 'numFmt'),
    start: Number(valueOf(content, 'start') || 1),
  }))

/** Lists of one kind count on, unless they say where they begin. */
function listsOf(xml: string): ReadonlyMap<string, List> {
  const kinds = new Map(
    elements(xml, 'abstractNum').map(({ attribute, content }): [string, List] => [
      attribute('w:abstractNumId'),
      { levels: levelsOf(content), counts: [] },
    ]),
  )
  return new Map(
    elements(xml, 'num').flatMap(({ attribute, content }): readonly [string, List][] => {
      const kind = kinds.get(valueOf(content, 'abstractNumId'))
      const starts = elements(content, 'startOverride').map((start) => start.attribute('w:val'))
      if (!kind) return []
      const levels = kind.levels.map((level, at) => ({
        ...level,
        start: Number(starts[at] ?? level.start),
      }))
      return [[attribute('w:numId'), starts.length === 0 ? kind : { levels, counts: [] }]]
    }),
  )
}

export function openLists(numbering: string): MarkOf {
  const lists = listsOf(numbering)
  return (id, level) => {
    const list = lists.get(id)
    const kind = list?.levels[level]
    if (!list || !kind || kind.format === 'none') return ''
    if (kind.format === 'bullet') return '-'
    const count = (list.counts[level] ?? kind.start - 1) + 1
    // What lies deeper begins anew.
    const above = list.levels.slice(0, level).map(({ start }, at) => list.counts[at] ?? start)
    list.counts = [...above, count]
    return `${count}.`
  }
}
