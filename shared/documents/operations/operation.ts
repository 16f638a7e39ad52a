import type { DocBlock, DocColumn, DocRow } from '../document'

/** Where blocks go within a tab. */
export type BlockPosition =
  | 'start'
  | 'end'
  | { readonly after: string }
  | { readonly before: string }

interface InTab {
  /** The tab that is meant, where it is not the one of the whole batch. */
  readonly tab?: string
}

/** Places (`index`) count from 1. No place, or one below 1, means the end. */
export type DocOp =
  | (InTab & { readonly op: 'update'; readonly id: string; readonly set: object })
  | (InTab & {
      readonly op: 'insert'
      readonly position: BlockPosition
      readonly blocks: readonly DocBlock[]
    })
  | (InTab & { readonly op: 'insert'; readonly position: BlockPosition; readonly markdown: string })
  | (InTab & { readonly op: 'delete'; readonly target: readonly string[] })
  | (InTab & {
      readonly op: 'replace'
      readonly target: string
      readonly markdown: string
    })
  | (InTab & {
      readonly op: 'move'
      readonly ids: readonly string[]
      readonly position: BlockPosition
    })
  | (InTab & {
      readonly op: 'update_cell'
      readonly table: string
      readonly row: string
      readonly col: string
      readonly value: string
    })
  | (InTab & {
      readonly op: 'add_rows'
      readonly table: string
      readonly rows: readonly DocRow[]
      readonly index?: number
    })
  | (InTab & {
      readonly op: 'delete_rows'
      readonly table: string
      readonly rows: readonly string[]
    })
  | (InTab & {
      readonly op: 'add_column'
      readonly table: string
      readonly name: string
      readonly index?: number
    })
  | (InTab & {
      readonly op: 'update_column'
      readonly table: string
      readonly col: string
      readonly name?: string
      readonly kind?: DocColumn['kind']
    })
  | (InTab & { readonly op: 'delete_column'; readonly table: string; readonly col: string })
  | (InTab & {
      readonly op: 'sort_rows'
      readonly table: string
      readonly col: string
      readonly descending?: boolean
    })
  | {
      readonly op: 'add_tab'
      readonly title: string
      /** These bring a deleted tab back. */
      readonly id?: string
      readonly index?: number
      readonly blocks?: readonly DocBlock[]
    }
  | { readonly op: 'rename_tab'; readonly tab: string; readonly title: string }
  | { readonly op: 'delete_tab'; readonly tab: string }
  | { readonly op: 'move_tab'; readonly tab: string; readonly index?: number }
  | { readonly op: 'rename_doc'; readonly title: string }

type OpName = DocOp['op']
export type DocOpOf<Name extends OpName> = Extract<DocOp, { readonly op: Name }>

/** What only the server can carry out: it parses, sorts, converts, and names what is new. */
const SERVER_ONLY_OPS: readonly OpName[] = [
  'replace',
  'add_column',
  'update_column',
  'sort_rows',
  'add_tab',
]

export const isServerOnly = (op: DocOp): boolean =>
  SERVER_ONLY_OPS.includes(op.op) || (op.op === 'insert' && !('blocks' in op))
