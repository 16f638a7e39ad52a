/*
 * Checks with a German page which failure texts are translated, set below the fallback sentence,
 * or replaced by it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applyLocale } from './i18n'
import { messageOf, readable } from './message-of'

const FAILED = 'Das hat nicht geklappt.'
/**
 * The isQuoted flag makes messageOf put an untranslated reason below the fallback.
 */
const refused = (message: string) => Object.assign(new Error(message), { isQuoted: true })

beforeAll(() => applyLocale('de'))
afterAll(() => applyLocale('en'))

test('what others say in English is said in the page’s language, or below what happened', () => {
  expect(readable('The backend is not running.', FAILED)).toBe('Das Backend läuft nicht.')
  expect(readable('No such luck.', FAILED)).toBe(`${FAILED}\nNo such luck.`)
  expect(readable('ENOSPC: no space left on device, write', FAILED)).toBe(FAILED)
  // The bare status counts as system wording and leaves nothing to read, so the fallback stands
  // alone.
  expect(messageOf(new Error('HTTP 502'), FAILED)).toBe(FAILED)
  expect(messageOf(refused('This skill was not found.'), FAILED)).toBe('Das gibt es nicht mehr.')
  expect(messageOf(refused('No such luck.'), FAILED)).toBe(`${FAILED}\nNo such luck.`)
  // Without the flag, the message stands alone.
  expect(messageOf(new Error('Wählen Sie einen Ordner.'), FAILED)).toBe('Wählen Sie einen Ordner.')
  expect(messageOf('nothing', FAILED)).toBe(FAILED)
})
