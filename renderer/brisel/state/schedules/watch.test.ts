import { expect, test } from 'vitest'
import { readSchedule } from '../../lib/schedules/schedule'
import { nextSchedulePollDelay, scheduleKeepAwakeNeeded } from './watch'

const NOW = Date.parse('2026-03-02T10:00:00Z')
const MINUTE = 60_000
const due = (minutes: number, fields: object = {}) =>
  readSchedule({
    id: 's',
    cadence: 'daily',
    enabled: true,
    nextRunAt: new Date(NOW + minutes * MINUTE).toISOString(),
    ...fields,
  })

test.each([
  [[due(0.5)], 1.5],
  [[due(20), due(4)], 5],
  [[due(20)], 10],
  [[due(-5)], 1],
  [[due(3, { enabled: false })], 10],
  [[due(20, { running: true })], 1],
  [[], 10],
])('%# the list is read again in time', (all, minutes) => {
  expect(nextSchedulePollDelay(all, NOW)).toBe(minutes * MINUTE)
})

test.each([
  [due(14, { cadence: 'every_15_minutes' }), true],
  [due(12), false],
  [due(11), true],
  [due(5, { enabled: false }), false],
  [due(5, { state: 'paused' }), false],
  [due(600, { enabled: false, running: true }), true],
])('%# the computer stays awake for what is near', (schedule, isNeeded) => {
  const options = { now: NOW, windowMs: 11 * MINUTE, enabled: true }
  expect(scheduleKeepAwakeNeeded([schedule], options)).toBe(isNeeded)
  expect(scheduleKeepAwakeNeeded([schedule], { ...options, enabled: false })).toBe(false)
})
