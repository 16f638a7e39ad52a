/*
 * Checks that a draft is merged onto the text standing now, per name.
 */
import { expect, test } from 'vitest'
import { keepTextDraft, keptTextDraft } from './text-drafts'

test('a text that is being written comes back onto what stands there now', () => {
  keepTextDraft('rules', 'Grams', 'Grams, no cups')
  expect(keptTextDraft('rules', 'Grams')).toBe('Grams, no cups')
  expect(keptTextDraft('rules', 'Grams and litres')).toBe('Grams and litres, no cups')
  expect(keptTextDraft('other', 'Grams')).toBeNull()
  // Writing the starting text again empties the entry, so nothing comes back.
  keepTextDraft('rules', 'Grams', 'Grams')
  expect(keptTextDraft('rules', 'Grams')).toBeNull()
})
