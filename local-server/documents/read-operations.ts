import type { BlockPosition, DocOp } from '../../shared/documents/operations/operation'
import { readBlocks, readColumnKind, readRows } from '../../shared/documents/read-document'
import { asList, asText, isRecord, type JsonRecord, textsOf } from '../../shared/json'

/** Reads operations from outside. Null where one of them is none, or lacks what it needs. */
export function readOperations(value: unknown): readonly DocOp[] | null {
  const operations = asList(value).map((entry) => (isRecord(entry) ? readOperation(entry) : null))
  return operations.every((op) => op !== null) ? operations : null
}

function readPosition(value: unknown): BlockPosition | null {
  if (value === 'start' || value === 'end') return value
  if (!isRecord(value)) return null
  const [after, before] = [asText(value['after']), asText(value['before'])]
  if (after) return { after }
  return before ? { before } : null
}

const readIndex = (value: unknown): { readonly index?: number } =>
  typeof value === 'number' && Number.isInteger(value) ? { index: value } : {}

function readOperation(given: JsonRecord): DocOp | null {
  const tab = asText(given['tab'])
  const op = readFields(given)
  const hasNone = !op || !tab || 'tab' in op || op.op === 'add_tab' || op.op === 'rename_doc'
  return hasNone ? op : { ...op, tab }
}

function readFields(given: JsonRecord): DocOp | null {
  switch (given['op']) {
    case 'update':
      return isRecord(given['set']) && asText(given['id'])
        ? { op: 'update', id: asText(given['id']), set: given['set'] }
        : null
    case 'insert': {
      const position = readPosition(given['position'])
      if (!position) return null
      if (Array.isArray(given['blocks'])) {
        return { op: 'insert', position, blocks: readBlocks(given['blocks']) }
      }
      const { markdown } = given
      return typeof markdown === 'string' ? { op: 'insert', position, markdown } : null
    }
    case 'delete':
      return { op: 'delete', target: textsOf([given['target']].flat()) }
    case 'replace': {
      const [target] = textsOf([given['target']].flat())
      const { markdown } = given
      return target && typeof markdown === 'string' ? { op: 'replace', target, markdown } : null
    }
    case 'move': {
      const position = readPosition(given['position'])
      return position && { op: 'move', ids: textsOf(given['ids']), position }
    }
    default:
      return readTableOperation(given) ?? readTabOperation(given)
  }
}

function readTableOperation(given: JsonRecord): DocOp | null {
  const table = asText(given['table'])
  const col = asText(given['col'])
  const name = asText(given['name'])
  if (!table) return null
  switch (given['op']) {
    case 'update_cell':
      return {
        op: 'update_cell',
        table,
        row: asText(given['row']),
        col,
        value: cell(given['value']),
      }
    case 'add_rows':
      return { op: 'add_rows', table, rows: readRows(given['rows']), ...readIndex(given['index']) }
    case 'delete_rows':
      return { op: 'delete_rows', table, rows: textsOf(given['rows']) }
    case 'add_column':
      return { op: 'add_column', table, name, ...readIndex(given['index']) }
    case 'update_column': {
      const kind = readColumnKind(given['kind'])
      return { op: 'update_column', table, col, ...(name && { name }), ...(kind && { kind }) }
    }
    case 'delete_column':
      return { op: 'delete_column', table, col }
    case 'sort_rows':
      return { op: 'sort_rows', table, col, descending: given['descending'] === true }
    default:
      return null
  }
}

const cell = (value: unknown): string => (typeof value === 'number' ? String(value) : asText(value))

function readTabOperation(given: JsonRecord): DocOp | null {
  const [tab, title] = [asText(given['tab']), asText(given['title'])]
  switch (given['op']) {
    case 'add_tab':
      return {
        op: 'add_tab',
        title,
        ...(asText(given['id']) && { id: asText(given['id']) }),
        ...readIndex(given['index']),
        blocks: readBlocks(given['blocks']),
      }
    case 'rename_tab':
      return { op: 'rename_tab', tab, title }
    case 'delete_tab':
      return { op: 'delete_tab', tab }
    case 'move_tab':
      return { op: 'move_tab', tab, ...readIndex(given['index']) }
    case 'rename_doc':
      return { op: 'rename_doc', title }
    default:
      return null
  }
}
