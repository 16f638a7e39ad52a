import { expect, test } from 'vitest'
import { mergeFields, mergeWritten } from './merge-changes'

test('what is gone takes nothing along of what was written in its place', () => {
  expect(mergeWritten('Grams.', 'Grams. Litres.', 'Grams!')).toBe('Grams! Litres.')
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
