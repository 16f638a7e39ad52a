import { expect, test } from 'vitest'
import type { BlockType, DocBlock } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import type { DocBodyProps } from './body-props'
import { RowStore, rowsOf } from './rows'

const blocksOf = (...types: readonly BlockType[]): readonly DocBlock[] =>
  types.map((type, at) => createBlock(type, { id: `b${at}` }))

const propsOf = (blocks: readonly DocBlock[]): DocBodyProps => {
  const tab = { id: 't', title: '', blocks }
  const doc = { title: '', rev: 1, updated_at: '', tabs: [tab] }
  return { doc, tab, editable: true, apply: () => Promise.resolve(null) }
}

const START = blocksOf(
  'heading',
  'numbered',
  'numbered',
  'paragraph',
  'numbered',
  'numbered',
  'numbered',
  'paragraph',
  'table',
  'paragraph',
  'chart',
  'paragraph',
)
const line = createBlock('paragraph', { id: 'new' })
const item = createBlock('numbered', { id: 'new' })

test.each<readonly [string, readonly DocBlock[]]>([
  ['a line between two lists is gone', START.toSpliced(3, 1)],
  ['a line parts a list', START.toSpliced(5, 0, line)],
  ['an item is added within a list', START.toSpliced(6, 0, item)],
  ['a line at the start', [line, ...START]],
  ['a line at the end', [...START, line]],
  ['the last line is gone', START.slice(0, -1)],
  ['a table changes that a chart draws from', START.with(8, createBlock('table', { id: 'b8' }))],
  ['blocks changed places', [...START.slice(4), ...START.slice(0, 4)]],
  ['one is left', START.slice(0, 1)],
  ['nothing is left', []],
  ['one that stands there twice', [...START, ...START.slice(0, 1)]],
])('a change leaves the rows as if all were drawn anew: %s', (_, blocks) => {
  const store = new RowStore(rowsOf(propsOf(START), []).rows)
  const asked: readonly string[] = []
  // There and back: each is the change of the other.
  for (const now of [START, blocks, START]) {
    store.show(propsOf(now), asked)
    const { rows } = rowsOf(propsOf(now), asked)
    expect(store.groups.get().flatMap(({ ids }) => ids)).toEqual([...rows.keys()])
    for (const [id, row] of rows) expect(store.get(id)).toEqual(row)
    for (const { id } of [...START, line]) expect(store.get(id) !== undefined).toBe(rows.has(id))
  }
})
