import {
  isListType,
  type DocBlock,
  type DocText,
  type TextType,
} from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { saidOf } from '../../lib/records'
import type { EditResult } from './edit-result'

/** A kind of text, as menus and shortcuts offer it. */
export interface TextKind {
  readonly type: TextType
  readonly level?: number
  readonly done?: boolean
}

/** The fields that make a block one of another kind. Its depth stays from list to list. */
export function turnIntoSet(block: DocText, kind: TextKind, text?: string): object {
  const isNested = isListType(block.type) && isListType(kind.type)
  return {
    type: kind.type,
    ...(kind.level !== undefined && { level: kind.level }),
    ...(kind.type === 'task' && { done: kind.done ?? false }),
    ...(kind.type === 'callout' && { tone: block.tone ?? 'info' }),
    ...(text !== undefined && { text }),
    ...(isNested && { indent: block.indent ?? 0 }),
  }
}

/** What stands in a new table or chart, in the language of whoever adds it. */
const inPersonsWords = (block: DocBlock): DocBlock =>
  JSON.parse(JSON.stringify(block), (_, value) =>
    typeof value === 'string' ? saidOf(value) : value,
  ) as DocBlock

/** Puts a table, a rule and the like above a line, which is empty afterwards. */
export function insertObjectBlock(block: DocText, type: string): EditResult {
  const { id } = block
  const emptied = { op: 'update', id, set: { text: '' } } as const
  return {
    ops: [
      { op: 'insert', position: { before: id }, blocks: [inPersonsWords(createBlock(type))] },
      ...(block.text === '' ? [] : [emptied]),
    ],
    write: { id, text: '' },
    focus: { id, where: 'start' },
  }
}
