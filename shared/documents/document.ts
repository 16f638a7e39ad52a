import type { ColumnKind } from './column-kinds'

/**
 * A document that a person and the agent write together: tabs of typed blocks, which change only
 * through operations. Fields that are not named here are the server's, and are carried along.
 */
export interface DocRecord {
  readonly title: string
  /** At least one. The first is meant where an operation names none. */
  readonly tabs: readonly DocTab[]
  /** Grows with every saved change. */
  readonly rev: number
  readonly updated_at?: string
  /**
   * It was damaged: this is what it was at that time, until a person goes on with it. Empty where none of
   * its versions could be read.
   */
  readonly recovered_from?: string
}

export interface DocTab {
  readonly id: string
  readonly title: string
  readonly blocks: readonly DocBlock[]
}

interface BlockFields {
  /** No two blocks of a document share one. */
  readonly id: string
  /** Who wrote the block last. */
  readonly by?: string
  /** The server's own mark on a block. It says nothing about its content. */
  readonly v?: unknown
}

export const TEXT_TYPES = [
  'paragraph',
  'heading',
  'bullet',
  'numbered',
  'task',
  'quote',
  'callout',
] as const
export type TextType = (typeof TEXT_TYPES)[number]

/** A block that is one editable text. What follows the text belongs to some of the types alone. */
export interface DocText extends BlockFields {
  readonly type: TextType
  /** In the small markup that `inline/` reads. */
  readonly text: string
  readonly level?: number
  readonly indent?: number
  readonly done?: boolean
  readonly tone?: string
  readonly title?: string
}

export type StatusTone = 'green' | 'blue' | 'red' | 'yellow' | 'gray'

export interface StatusOption {
  readonly name: string
  readonly tone: StatusTone
}

declare const unknownKind: unique symbol

/** A kind that only a newer version knows. It is kept, and shown as text. */
type UnknownKind = string & { readonly [unknownKind]: never }

export interface DocColumn {
  readonly id: string
  readonly name: string
  /** Ask `columnKind` or `columnRules` what to make of it. */
  readonly kind: ColumnKind | UnknownKind
  readonly options?: readonly StatusOption[]
}

export interface DocRow {
  readonly id: string
  /** By the column's id. A cell that is missing is empty. */
  readonly cells: Readonly<Record<string, string>>
}

export interface DocTable extends BlockFields {
  readonly type: 'table'
  readonly columns: readonly DocColumn[]
  readonly rows: readonly DocRow[]
}

export interface DocSeries {
  readonly name: string
  readonly values: readonly (number | null)[]
}

/** Where a chart takes its numbers from: columns, by their names. */
export interface ChartSource {
  readonly table: string
  readonly x: string
  readonly y: readonly string[]
}

export interface DocChart extends BlockFields {
  readonly type: 'chart'
  readonly chart: string
  readonly title: string
  readonly x: readonly string[]
  readonly series: readonly DocSeries[]
  readonly unit?: string
  readonly caption?: string
  readonly source?: ChartSource
}

export interface DocMetric {
  readonly label: string
  readonly value: string
  readonly delta?: string
  readonly tone?: string
}

export interface DocMetrics extends BlockFields {
  readonly type: 'metrics'
  readonly items: readonly DocMetric[]
}

export interface DocCode extends BlockFields {
  readonly type: 'code'
  readonly language: string
  readonly code: string
}

export interface DocImage extends BlockFields {
  readonly type: 'image'
  readonly src: string
  readonly alt: string
  readonly caption?: string
}

export interface DocDivider extends BlockFields {
  readonly type: 'divider'
}

/** The place of a section that the agent is about to write. */
export interface DocPending extends BlockFields {
  readonly type: 'pending'
  readonly intent: string
}

export type DocBlock =
  | DocText
  | DocTable
  | DocChart
  | DocMetrics
  | DocCode
  | DocImage
  | DocDivider
  | DocPending

export type BlockType = DocBlock['type']

export const isTextType = (type: string): type is TextType =>
  (TEXT_TYPES as readonly string[]).includes(type)

export const isTextBlock = (block: DocBlock | null | undefined): block is DocText =>
  block ? isTextType(block.type) : false

export const isListType = (type: string): boolean =>
  type === 'bullet' || type === 'numbered' || type === 'task'

export const isListBlock = (block: DocBlock | null | undefined): block is DocText =>
  block ? isListType(block.type) : false

/**
 * What stands above a tab where all of them are written below each other. The first one often has the name of
 * the document, which stands there already.
 */
export function headingOfTab({ title, tabs }: DocRecord, tab: DocTab): string {
  const isNamedAlready = tabs.length === 1 || (tab === tabs[0] && tab.title === title)
  return isNamedAlready ? '' : tab.title
}

/**
 * What there is to say of a block that only a newer server knows: it is kept, and nothing draws it. The
 * compiler still names every place that forgets a kind of ours.
 */
export const unknownBlock = <T>(_block: never, nothing: T): T => nothing

/** The tab of that id, or the first one where no id is given. */
export const findTab = (document: DocRecord, id?: string | null): DocTab | undefined =>
  id ? document.tabs.find((tab) => tab.id === id) : document.tabs[0]

/** The blocks of all tabs by their ids. */
export const blocksById = ({ tabs }: DocRecord): ReadonlyMap<string, DocBlock> =>
  new Map(tabs.flatMap(({ blocks }) => blocks.map((block) => [block.id, block])))
