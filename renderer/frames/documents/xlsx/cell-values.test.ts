import { afterEach, expect, test, vi } from 'vitest'
import { readValue } from './cell-values'

afterEach(() => void vi.unstubAllEnvs())

const cell = { letters: 'A', type: 'd', style: 0, formula: '', inline: '' }
const look = { css: '', align: '', isBold: false, size: 11, wraps: false }
const asTime = { ...look, format: 'yyyy-mm-dd hh:mm', formatId: 0, isDate: true }

test.each(['Asia/Tokyo', 'America/New_York'])('a day is the same day in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  const shown = (value: string) =>
    readValue({ ...cell, value }, asTime, { texts: [], isFrom1904: false }).text
  expect(shown('2026-03-08')).toBe('2026-03-08 00:00')
  expect(shown('2026-03-08T09:30:00')).toBe('2026-03-08 09:30')
  expect(shown('2026-03-08T09:30:00Z')).toBe('2026-03-08 09:30')
})
