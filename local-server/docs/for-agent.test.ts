import { expect, test } from 'vitest'
import { createBlock } from '../../shared/documents/new-block'
import { operationsFor, readableDocument } from './for-agent'

test('an item of an inner list stays there when the agent writes it anew', () => {
  const item = createBlock('bullet', { id: 'b_1', text: 'Two loaves', indent: 1 })
  const doc = { title: 'Plan', rev: 1, tabs: [{ id: 't_1', title: 'Plan', blocks: [item] }] }
  expect(readableDocument(doc)).toContain('[b_1]     - Two loaves')
  const change = (action: string, markdown: string) =>
    operationsFor(doc, { action, block: 'b_1', markdown })
  const three = { type: 'bullet', text: 'Three loaves', indent: 1 }
  for (const markdown of ['    - Three loaves', '- Three loaves']) {
    expect(change('replace', markdown)).toMatchObject([{ op: 'update', set: three }])
  }
  const blocks = [three, { ...three, text: 'Salt', indent: 2 }]
  const both = '    - Three loaves\n        - Salt'
  expect(change('insert', both)).toMatchObject([{ op: 'insert', blocks }])
  expect(change('replace', both)).toMatchObject([{ op: 'insert', blocks }, { op: 'delete' }])
})
