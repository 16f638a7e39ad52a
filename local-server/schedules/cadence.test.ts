import { expect, test } from 'vitest'
import { runAfter } from './cadence'

test.each([
  ['every_15_minutes', null, 'UTC', '2026-03-08T01:52Z', '2026-03-08T02:07Z'],
  ['daily', null, 'UTC', '2026-12-31T09:05Z', '2027-01-01T09:05Z'],
  ['weekdays', null, 'UTC', '2026-03-06T09:00Z', '2026-03-09T09:00Z'],
  ['weekly', { days: ['mon', 'sun'] }, 'UTC', '2026-03-02T09:00Z', '2026-03-08T09:00Z'],
  ['weekly', null, 'UTC', '2026-03-02T09:00Z', null],
  ['monthly', { monthDay: 31 }, 'UTC', '2026-01-31T09:00Z', '2026-02-28T09:00Z'],
  ['monthly', { week: -1, weekday: 'fri' }, 'UTC', '2026-01-30T09:00Z', '2026-02-27T09:00Z'],
  ['monthly', { week: 2, weekday: 'tue' }, 'UTC', '2026-03-10T09:00Z', '2026-04-14T09:00Z'],
  // The day's clock holds: 09:00 comes an hour earlier once summer time has begun.
  ['daily', null, 'America/New_York', '2026-03-07T14:00Z', '2026-03-08T13:00Z'],
  // 02:30 does not come that night, and 01:30 comes twice in the other one.
  ['daily', null, 'America/New_York', '2026-03-07T07:30Z', '2026-03-08T07:30Z'],
  ['daily', null, 'America/New_York', '2026-10-31T05:30Z', '2026-11-01T05:30Z'],
])('after a %s run %j in %s at %s comes %s', (cadence, recurrence, timezone, slot, next) => {
  const after = runAfter({ cadence, recurrence, timezone }, Date.parse(slot))
  expect(after).toBe(next === null ? null : Date.parse(next))
})
