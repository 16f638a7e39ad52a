import { expect, test } from 'vitest'
import type { DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { opsOf, stepsOf } from './batch'
import { mendSteps } from './mend'

const saying = (text: string): DocRecord => ({
  title: 'Notes',
  rev: 1,
  tabs: [{ id: 't', title: 'Notes', blocks: [createBlock('paragraph', { id: 'a', text })] }],
})

test('two ways to write the same marks are not laid into each other', () => {
  const seen = saying('We carry the **whole** oven')
  const now = saying('We carry **the** **whole** oven')
  const typed = {
    op: 'update',
    id: 'a',
    set: { text: 'We carry **the whole** oven down' },
  } as const
  const { steps } = mendSteps(stepsOf(seen, [typed], 't'), now, seen, 't')
  expect(opsOf(steps)).toEqual([typed])
})
