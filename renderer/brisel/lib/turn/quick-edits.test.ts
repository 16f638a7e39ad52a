/*
 * Feeds small transcripts to the card builder and checks which row carries a card, which rows it
 * hides and in what order the edits stand. One test uses group records, the other mixes in reports
 * written as plain text.
 */
import { expect, test } from 'vitest'
import { parseQuickEditMessage, quickEditCards } from './quick-edits'
import type { DisplayMessage } from './types'

/**
 * The number 5 and the text `no edit` are there to be dropped while reading.
 */
const edit = (artifactId: string, at: string, more: object = {}): DisplayMessage => ({
  id: at,
  role: 'assistant',
  quickEditGroup: {
    type: 'response.quick_edit_group',
    kind: 'quick_edit_group',
    artifactId,
    edits: [{ request: at, at: `2026-01-0${at}T00:00:00Z`, changed: ['a.html', 5] }, 'no edit'],
    ...more,
  },
})
const report =
  'I edited this artifact directly from its viewer (quick edit): Made the title blue\nFiles changed: a.html, b.css and 3 more.\nSaved as draft revision 4; not published.'
const user: DisplayMessage = { id: 'u', role: 'user', content: 'Make it blue' }
const legacy: DisplayMessage = { id: 'l', role: 'assistant', content: report }

test('edits of one artifact that follow each other are one card', () => {
  const messages = [
    edit('x', '2'),
    edit('x', '1'),
    edit('y', '3'),
    user,
    edit('y', '4', { edits: [] }),
  ]
  // Rows 0 and 1 share `x` and are sorted by day; the prompt ends the run of `y`, and an empty
  // group makes no card.
  const { cards, hidden } = quickEditCards(messages)
  expect([...cards].map(([at, card]) => [at, card.edits.map(({ request }) => request)])).toEqual([
    [0, ['1', '2']],
    [2, ['3']],
  ])
  expect([...hidden]).toEqual([1])
  expect(cards.get(2)?.edits[0]).toMatchObject({
    editId: 'edit-0',
    changed: ['a.html'],
    undone: false,
  })
})

test('edits that older servers told in words join in', () => {
  expect(parseQuickEditMessage(legacy)).toEqual({
    summary: 'Made the title blue',
    changed: ['a.html', 'b.css'],
    revision: 4,
  })
  // The reports have no time, so the edits keep message order and the first still has its prompt's
  // text.
  const { cards, hidden } = quickEditCards([user, legacy, user, legacy, edit('x', '1'), user])
  expect([...hidden]).toEqual([0, 2, 3, 4])
  expect([...cards.keys()]).toEqual([1])
  expect(cards.get(1)).toMatchObject({ artifactId: 'x', legacy: false, edits: { length: 3 } })
  expect(cards.get(1)?.edits[0]?.request).toBe('Make it blue')
})
