import { elements } from './xml'

/** What stands before an item of a list at a depth: "-" or its number. Each answer counts on. */
export type MarkOf = (list: string, level: number) => string

interface Level {
  readonly format: string
  readonly start: number
}

/** Lists of one kind count on from one another. */
interface Kind {
  readonly levels: readonly Level[]
  counts: readonly number[]
}

interface List {
  readonly kind: Kind
  /** Where it begins anew, from the outermost level on. Empty for one that counts on. */
  readonly starts: readonly number[]
}

const valueOf = (xml: string, name: string) => elements(xml, name)[0]?.attribute('w:val') ?? ''

const levelsOf = (xml: string): readonly Level[] =>
  elements(xml, 'lvl').map(({ content }) => ({
    format: valueOf(content, 'numFmt'),
    start: Number(valueOf(content, 'start') || 1),
  }))

function listsOf(xml: string): ReadonlyMap<string, List> {
  const kinds = new Map(
    elements(xml, 'abstractNum').map(({ attribute, content }): [string, Kind] => [
      attribute('w:abstractNumId'),
      { levels: levelsOf(content), counts: [] },
    ]),
  )
  return new Map(
    elements(xml, 'num').flatMap(({ attribute, content }): readonly [string, List][] => {
      const kind = kinds.get(valueOf(content, 'abstractNumId'))
      const starts = elements(content, 'startOverride').map((start) => start.attribute('w:val'))
      return kind ? [[attribute('w:numId'), { kind, starts: starts.map(Number) }]] : []
    }),
  )
}

export function openLists(numbering: string): MarkOf {
  const lists = listsOf(numbering)
  const begun = new Set<List>()
  return (id, level) => {
    const list = lists.get(id)
    const kind = list?.kind
    const { format, start } = kind?.levels[level] ?? { format: 'none', start: 1 }
    if (!list || !kind || format === 'none') return ''
    if (format === 'bullet') return '-'
    if (!begun.has(list) && list.starts.length > 0) kind.counts = []
    const first = begun.has(list) ? start : (list.starts[level] ?? start)
    begun.add(list)
    // What lies deeper begins anew.
    const above = kind.levels.slice(0, level).map((outer, at) => kind.counts[at] ?? outer.start)
    const count = (kind.counts[level] ?? first - 1) + 1
    kind.counts = [...above, count]
    return `${count}.`
  }
}
