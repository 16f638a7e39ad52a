import type { DocBlock, DocTab } from '../../../../shared/documents/document'
import { createStore, type Store } from '../../../lib/store'
import { listNumbers } from '../blocks/list-numbers'
import type { DocBodyProps } from './body-props'
import { regroup, type Group } from './groups'

/** All that a block is drawn from. */
export interface Row {
  readonly block: DocBlock
  readonly editable: boolean
  readonly number?: number
  /** It is all that the tab holds. */
  readonly lonely: boolean
  readonly agentLive: boolean
  /** Only for what draws from other blocks of its tab. */
  readonly tab?: DocTab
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
  one.lonely === other.lonely &&
  one.agentLive === other.agentLive &&
  one.tab === other.tab &&
  one.flashing === other.flashing &&
  one.changed === other.changed &&
  one.commented === other.commented &&
  one.selected === other.selected

/** A row that stays as it was is the same object as before, and is not drawn again. */
export function rowsOf(props: DocBodyProps, asked: readonly string[], former?: Rows): Rows {
  const { tab, editable, agentLive = false, flash, changed, commented, highlighted } = props
  const numbers = listNumbers(tab.blocks)
  const rows = new Map<string, Row>()
  for (const block of tab.blocks) {
    const { id, type } = block
    const row = {
      block,
      editable,
      number: numbers.get(id),
      lonely: tab.blocks.length === 1,
      agentLive: type === 'pending' && agentLive,
      tab: type === 'chart' ? tab : undefined,
      flashing: flash?.has(id) ?? false,
      changed: changed?.has(id) ?? false,
      commented: commented?.has(id) ?? false,
      selected: (highlighted?.has(id) ?? false) || asked.includes(id),
    }
    const before = former?.get(id)
    rows.set(id, before && isSameRow(before, row) ? before : row)
  }
  return rows
}

/** Tells each block alone that it has to be drawn anew: a long document has thousands. */
export class RowStore {
  readonly groups: Store<readonly Group[]>
  private readonly listeners = new Map<string, () => void>()

  constructor(private rows: Rows) {
    this.groups = createStore(regroup([], [...rows.keys()]))
  }

  readonly get = (id: string): Row | undefined => this.rows.get(id)

  follow(id: string, changed: () => void): () => void {
    this.listeners.set(id, changed)
    return () => this.listeners.delete(id)
  }

  show(props: DocBodyProps, asked: readonly string[]): void {
    const former = this.rows
    this.rows = rowsOf(props, asked, former)
    for (const [id, row] of this.rows) if (former.get(id) !== row) this.listeners.get(id)?.()
    if (!this.isInOrder()) this.groups.set(regroup(this.groups.get(), [...this.rows.keys()]))
  }

  private isInOrder(): boolean {
    const ids = this.rows.keys()
    return (
      this.groups.get().every((group) => group.ids.every((id) => ids.next().value === id)) &&
      ids.next().done === true
    )
  }
}
