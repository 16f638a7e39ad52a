/*
 * Checks what mendSteps does with typed text when the document changed after the writer last saw
 * it. The steps are recorded against the seen document, then laid over a different one.
 */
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
  // Joining the bold marks of both texts could pair them wrongly, so the typed text wins whole and
  // the operation comes back unaltered.
  expect(opsOf(steps)).toEqual([typed])
})

test('titles that two hands write into are joined, and go with what they name', () => {
  const titled = (title: string, tabs = ['t']): DocRecord => ({
    ...saying('Rye'),
    title,
    tabs: tabs.map((id) => ({ id, title, blocks: [] })),
  })
  const ops = [
    { op: 'rename_doc', title: 'Bread plan' },
    { op: 'rename_tab', tab: 't', title: 'Bread plan' },
  ] as const
  const steps = stepsOf(titled('Bread'), ops, null)
  const titles = (now: DocRecord) => {
    const { document } = mendSteps(steps, now, titled('Bread'), null)
    return [document.title, ...document.tabs.map(({ title }) => title)]
  }
  expect(titles(titled('Our Bread'))).toEqual(['Our Bread plan', 'Our Bread plan'])
  // Tab t is gone here, so its rename falls away instead of landing on u or v, while the document
  // title still goes from Bread to Bread plan.
  expect(titles(titled('Bread', ['u', 'v']))).toEqual(['Bread plan', 'Bread', 'Bread'])
})
