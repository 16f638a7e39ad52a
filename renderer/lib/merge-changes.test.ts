/*
 * Checks how a person's edit is laid over what another writer stored meanwhile, for single texts,
 * forms and lists.
 */
import { expect, test } from 'vitest'
import { mergeEntries, mergeFields, mergeWritten } from './merge-changes'

test('what is gone takes nothing along of what was written in its place', () => {
  expect(mergeWritten('Grams.', 'Grams. Litres.', 'Grams!')).toBe('Grams! Litres.')
  // Merging would drop "Grams." as deleted, so an empty current text skips it.
  expect(mergeWritten('Grams.', '', 'Grams. No cups.')).toBe('Grams. No cups.')
})

test('only the fields that a person changed are written, and texts are joined', () => {
  const from = { prompt: 'Count bread.', time: '09:00', days: ['mon'], model: 'a' }
  const now = { prompt: 'Count all bread.', time: '10:00', days: ['mon', 'tue'], model: 'b' }
  const written = { ...from, prompt: 'Count bread daily.', time: '11:00' }
  expect(mergeFields([from, now, written], ['prompt'])).toEqual({
    prompt: 'Count all bread daily.',
    time: '11:00',
    days: ['mon', 'tue'],
    model: 'b',
  })
})

test('a list keeps what each hand added to it, and lacks what either took away', () => {
  // Entries match by first letter. The person left a1 alone, so a2 wins; b2 and f1 are theirs. c1
  // and d1 each went from one list, and e1 comes last.
  const lists = ['a1 b1 c1 d1', 'a2 b1 d1 e1', 'a1 b2 c1 f1'].map((list) => list.split(' '))
  expect(mergeEntries(lists, (entry) => entry.slice(0, 1))).toEqual(['a2', 'b2', 'f1', 'e1'])
})
