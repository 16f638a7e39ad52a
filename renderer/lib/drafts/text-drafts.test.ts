import { expect, test } from 'vitest'
import { keepTextDraft, keptTextDraft } from './text-drafts'

test('a text that is being written comes back onto the one that it was written from alone', () => {
  keepTextDraft('rules', 'Grams', 'Grams, no cups')
  expect(keptTextDraft('rules', 'Grams')).toBe('Grams, no cups')
  expect(keptTextDraft('rules', 'Grams and litres')).toBeNull()
  expect(keptTextDraft('other', 'Grams')).toBeNull()
  keepTextDraft('rules', 'Grams', 'Grams')
  expect(keptTextDraft('rules', 'Grams')).toBeNull()
})
