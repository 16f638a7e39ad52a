/*
 * Checks the text that readValue gives for dates, hours and amounts in hand-made cells.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { readValue } from './cell-values'

afterEach(() => void vi.unstubAllEnvs())

const cell = { letters: 'A', type: 'd', style: 0, formula: '', inline: '' }
const look = { css: '', align: '', isBold: false, size: 11, wraps: false }
const asTime = { ...look, format: 'yyyy-mm-dd hh:mm', formatId: 0, isDate: true }

// One zone lies ahead of UTC and one behind it, so a time taken as local would shift in either
// direction.
test.each(['Asia/Tokyo', 'America/New_York'])('a day is the same day in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  const shown = (value: string) =>
    readValue({ ...cell, value }, asTime, { texts: [], isFrom1904: false }).text
  expect(shown('2026-03-08')).toBe('2026-03-08 00:00')
  expect(shown('2026-03-08T09:30:00')).toBe('2026-03-08 09:30')
  expect(shown('2026-03-08T09:30:00Z')).toBe('2026-03-08 09:30')
})

test.each([
  [-0.25, '[h]:mm', '-0:15'],
  [-2.75, '[h]:mm;[Red]-[h]:mm', '-2:45'],
  [26.5, '[h]:mm', '26:30'],
])('%d hours in the pattern %s are %s', (hours, format, shown) => {
  // Sheets count in days, so 26.5 hours are stored as about 1.104, and [h] counts on past 24
  // instead of starting a new day.
  const value = String(hours / 24)
  const style = { ...look, format, formatId: 164, isDate: true }
  const workbook = { texts: [], isFrom1904: false }
  expect(readValue({ ...cell, type: 'n', value }, style, workbook).text).toBe(shown)
})

// The last case is a safe integer under General, which gets the pattern 0 and so keeps all 13
// digits.
test.each([
  ['#,##0.00\\ [$€-407]', 1234.5, '1,234.50 €'],
  ['#,##0.00 "€"', 1234.5, '1,234.50 €'],
  ['General', 1_234_567_890_123, '1234567890123'],
])('%s shows %d as %s', (format, value, shown) => {
  const style = { ...look, format, formatId: 164, isDate: false }
  const workbook = { texts: [], isFrom1904: false }
  expect(readValue({ ...cell, type: 'n', value: String(value) }, style, workbook).text).toBe(shown)
})
