import type { BlockType, DocBlock, DocTab } from '../../../../shared/documents/document'
import { createStore, type Store } from '../../../lib/store'
import { listNumbers } from '../blocks/list-numbers'
import type { DocBodyProps } from './body-props'
import { regroup, type Group } from './groups'

/** All that a block is drawn from. */
export interface Row {
  readonly block: DocBlock
  readonly editable: boolean
  readonly number?: number
  /** What stands above it. */
  readonly below?: BlockType
  /** It is all that the tab holds. */
  readonly lonely: boolean
  readonly agentLive: boolean
  /** Only for what draws from other blocks of its tab: those alone. */
  readonly sources?: DocTab
  readonly flashing: boolean
  readonly changed: boolean
  readonly commented: boolean
  readonly selected: boolean
}

/** The rows of a tab by their blocks, in order. */
type Rows = ReadonlyMap<string, Row>

const isSameRow = (one: Row, other: Row): boolean =>
  one.block === other.block &&
  one.editable === other.editable &&
  one.number === other.number &&
  one.below === other.below &&
  one.lonely === other.lonely &&
  one.agentLive === other.agentLive &&
  one.sources === other.sources &&
  one.flashing === other.flashing &&
  one.changed === other.changed &&
  one.commented === other.commented &&
  one.selected === other.selected

/** Charts draw from the tables of their tab: what else is written there changes none. */
function chartSources(tab: DocTab, former: DocTab | undefined): DocTab {
  const blocks = tab.blocks.filter(({ type }) => type === 'table' || type === 'chart')
  const isSame =
    former?.blocks.length === blocks.length &&
    blocks.every((block, at) => block === former.blocks[at])
  return isSame ? former : { ...tab, blocks }
}

interface DrawnRows {
  readonly rows: Rows
  /** The blocks whose rows are new. To look for them afterwards would be one more way through all. */
  readonly changed: readonly string[]
}

/**
 * A row that stays as it was is the same object as before, and is not drawn again.
 * @param isWriting only blocks have changed: nearly all rows are as they were, which shows at once
 */
export function rowsOf(
  props: DocBodyProps,
  asked: readonly string[],
  former?: Rows,
  isWriting = false,
): DrawnRows {
  const { tab, editable, agentLive = false, flash, changed, commented, highlighted } = props
  const numbers = listNumbers(tab.blocks)
  const lonely = tab.blocks.length === 1
  const rows = new Map<string, Row>()
  const news: string[] = []
  let below: BlockType | undefined
  let sources: DocTab | undefined
  for (const block of tab.blocks) {
    const { id, type } = block
    const before = former?.get(id)
    const number = numbers.get(id)
    const stands = before?.below === below && before?.number === number && before?.lonely === lonely
    if (isWriting && before?.block === block && stands && type !== 'chart') {
      rows.set(id, before)
      below = type
      continue
    }
    if (type === 'chart') sources ??= chartSources(tab, before?.sources)
    const row = {
      block,
      below,
      editable,
      number,
      lonely,
      agentLive: type === 'pending' && agentLive,
      sources: type === 'chart' ? sources : undefined,
      flashing: flash?.has(id) ?? false,
      changed: changed?.has(id) ?? false,
      commented: commented?.has(id) ?? false,
      selected: (highlighted?.has(id) ?? false) || asked.includes(id),
    }
    const isSame = before !== undefined && isSameRow(before, row)
    rows.set(id, isSame ? before : row)
    if (!isSame) news.push(id)
    below = type
  }
  return { rows, changed: news }
}

/** All of a body's props that its rows are made of, but for the blocks. */
const AROUND = [
  'editable',
  'agentLive',
  'flash',
  'changed',
  'commented',
  'highlighted',
] as const satisfies readonly (keyof DocBodyProps)[]

interface Shown {
  readonly props: DocBodyProps
  readonly asked: readonly string[]
}

const isSameAround = (one: Shown | null, other: Shown): boolean =>
  one !== null &&
  one.asked === other.asked &&
  AROUND.every((name) => one.props[name] === other.props[name])

const blockInUse = (): string | undefined =>
  document.activeElement?.closest<HTMLElement>('[data-block-id]')?.dataset['blockId']

let made = 0

/** Tells each block alone that it has to be drawn anew: a long document has thousands. */
export class RowStore {
  readonly groups: Store<readonly Group[]>
  private readonly listeners = new Map<string, () => void>()
  private readonly groupListeners = new Map<readonly Group[], () => void>()
  private shown: Shown | null = null
  private readonly name: string

  constructor(private rows: Rows) {
    made += 1
    this.name = `doc${made}`
    this.groups = createStore(regroup([], [...rows.keys()]))
  }

  readonly get = (id: string): Row | undefined => this.rows.get(id)

  /** Where a list finds its item in the page, which can show a document twice. */
  readonly itemId = (id: string): string => `${this.name}-${id}`

  follow(id: string, changed: () => void): () => void {
    this.listeners.set(id, changed)
    return () => this.listeners.delete(id)
  }

  /** Hears of any change in these groups. */
  followGroups(groups: readonly Group[], changed: () => void): () => void {
    this.groupListeners.set(groups, changed)
    return () => this.groupListeners.delete(groups)
  }

  show(props: DocBodyProps, asked: readonly string[]): void {
    const shown = { props, asked }
    const isWriting = isSameAround(this.shown, shown)
    if (isWriting && this.shown?.props.tab === props.tab) return
    this.shown = shown
    const drawn = rowsOf(props, asked, this.rows, isWriting)
    this.rows = drawn.rows
    const changed = new Set(drawn.changed)
    for (const id of changed) this.listeners.get(id)?.()
    if (changed.size > 0) {
      for (const [groups, redraw] of this.groupListeners) {
        if (groups.some(({ ids }) => ids.some((id) => changed.has(id)))) redraw()
      }
    }
    if (this.isInOrder()) return
    this.groups.set(regroup(this.groups.get(), [...this.rows.keys()], blockInUse()))
  }

  private isInOrder(): boolean {
    const ids = this.rows.keys()
    return (
      this.groups.get().every((group) => group.ids.every((id) => ids.next().value === id)) &&
      ids.next().done === true
    )
  }
}
