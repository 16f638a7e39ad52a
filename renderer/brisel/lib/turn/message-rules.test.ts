import { afterEach, expect, test, vi } from 'vitest'
import { formatTurnTime } from './message-rules'

afterEach(() => void vi.unstubAllEnvs())

test('the time of a message travels with the person', () => {
  const sentAt = '2027-01-01T23:28:00Z'
  vi.stubEnv('TZ', 'America/New_York')
  expect(formatTurnTime(sentAt)).toMatch(/^Jan 1, 6:28.PM$/)
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(formatTurnTime(sentAt)).toMatch(/^Jan 2, 8:28.AM$/)
})
