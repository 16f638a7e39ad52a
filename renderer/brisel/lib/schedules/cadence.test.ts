/*
 * Checks the timing of schedules from several sides: which instants come next, how a wall clock in
 * a zone becomes an instant, and how a form is read from a run and turned back into a recurrence.
 * The wording of cadences, zones and run times is compared with English texts. Most form cases
 * change a few fields of one complete daily form, and computed runs are compared in UTC, so the
 * results do not hang on the machine's zone.
 */
import { describe, expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { nthWeekdayOfMonth, weekOfMonth } from '../dates/calendar'
import { formatRunTime } from '../dates/formats'
import { localTimeZone, timeZoneChoices, timeZoneLabel, zonedToUtc } from '../dates/zones'
import {
  cadenceFromRunTime,
  cadenceRecurrence,
  nextRunTimes,
  nextTopOfHour,
  type ScheduleCadence,
} from './cadence'
import { describeCadence } from './cadence-text'

const NEW_YORK = 'America/New_York'

/**
 * The default fields do not agree with each other: 8 March 2026 is a Sunday, while weekday and
 * days say Monday. A case has to set the fields that its cadence reads. The change is spread last,
 * so an empty time or an empty list of days really replaces the default.
 */
const cadence = (change: Partial<ScheduleCadence>): ScheduleCadence => ({
  cadence: 'daily',
  time: '09:00',
  date: '2026-03-08',
  weekday: 1,
  days: [1],
  monthBy: 'day',
  monthDay: 1,
  week: 1,
  ...change,
})

/**
 * Cut to the minute and told in UTC, so a run at 02:30 in New York's summer reads as 06:30.
 * Seconds would go unnoticed here.
 */
const iso = (times: readonly number[]) =>
  times.map((time) => new Date(time).toISOString().slice(0, 16))

describe('the next runs', () => {
  // Each row holds a name, the changed fields, the zone, the moment to look from and the runs in
  // UTC. In the interval case, 06:30Z is 01:30 in New York, and minute 7 of 15:07 gives a slot at
  // 06:07Z. 23 minutes have gone by since, so two steps of 15 are added and the first run is
  // 06:37Z.
  test.each<[string, Partial<ScheduleCadence>, string, string, readonly string[]]>([
    // 02:30 does not come on 8 March in New York.
    [
      'are moved on with the clocks, for that night alone',
      { time: '02:30' },
      NEW_YORK,
      '2026-03-07T12:00Z',
      ['2026-03-08T07:30', '2026-03-09T06:30', '2026-03-10T06:30'],
    ],
    [
      'come once where a time comes twice',
      { time: '01:30' },
      NEW_YORK,
      '2026-10-31T12:00Z',
      ['2026-11-01T05:30', '2026-11-02T06:30', '2026-11-03T06:30'],
    ],
    [
      'keep to the day of a far zone',
      { time: '00:15' },
      'Pacific/Auckland',
      '2026-06-01T12:00Z',
      ['2026-06-01T12:15', '2026-06-02T12:15', '2026-06-03T12:15'],
    ],
    [
      'leave out weekends',
      { cadence: 'weekdays' },
      'UTC',
      '2026-03-06T09:00Z',
      ['2026-03-09T09:00', '2026-03-10T09:00', '2026-03-11T09:00'],
    ],
    [
      'come on each chosen day',
      { cadence: 'weekly', days: [0, 3] },
      'UTC',
      '2026-03-08T08:00Z',
      ['2026-03-08T09:00', '2026-03-11T09:00', '2026-03-15T09:00'],
    ],
    ['need a day', { cadence: 'weekly', days: [] }, 'UTC', '2026-03-08T08:00Z', []],
    ['need a time', { time: '' }, 'UTC', '2026-03-08T08:00Z', []],
    [
      'fall on the last day of shorter months',
      { cadence: 'monthly', monthDay: 31 },
      'UTC',
      '2026-01-31T10:00Z',
      ['2026-02-28T09:00', '2026-03-31T09:00', '2026-04-30T09:00'],
    ],
    [
      'find the last Friday',
      { cadence: 'monthly', monthBy: 'weekday', week: -1, weekday: 5 },
      'UTC',
      '2026-01-01T10:00Z',
      ['2026-01-30T09:00', '2026-02-27T09:00', '2026-03-27T09:00'],
    ],
    [
      'are evenly spaced through a clock change',
      { cadence: 'every_15_minutes', time: '15:07' },
      NEW_YORK,
      '2026-03-08T06:30Z',
      ['2026-03-08T06:37', '2026-03-08T06:52', '2026-03-08T07:07'],
    ],
    ['come once', { cadence: 'once' }, 'UTC', '2026-03-07T10:00Z', ['2026-03-08T09:00']],
    ['do not come once they are past', { cadence: 'once' }, 'UTC', '2026-03-08T09:00Z', []],
    ['need a date', { cadence: 'once', date: '' }, 'UTC', '2026-03-07T10:00Z', []],
  ])('%s', (_, change, timezone, from, expected) => {
    // No count is given, so the default of three applies. A run must lie after the starting
    // moment: one due at exactly 09:00 is left out when looking from 09:00.
    expect(iso(nextRunTimes(cadence(change), { from: Date.parse(from), timezone }))).toEqual(
      expected,
    )
  })
})

test('a clock is read as its zone does', () => {
  // The day comes before the month in the arguments, so 1, 11 is the first of November.
  const at = (h: number, mi: number, zone: string, day = 8, mo = 3) =>
    iso([zonedToUtc({ y: 2026, mo, d: day, h, mi }, zone)])[0]
  // This time comes twice as the clocks go back. The earlier one, still at four hours behind UTC,
  // is taken.
  expect(at(1, 30, NEW_YORK, 1, 11)).toBe('2026-11-01T05:30')
  // This time is skipped. It is read with the offset from before the change, five hours, and so
  // lands on 03:30 of the new clock.
  expect(at(2, 30, NEW_YORK)).toBe('2026-03-08T07:30')
  // Hour 24 has to roll over into the next day, because nextTopOfHour simply adds one to the hour.
  expect(at(24, 0, 'UTC')).toBe('2026-03-09T00:00')
  // The clocks here move by only half an hour, so a shift of a full hour would give a wrong
  // instant.
  expect(at(2, 15, 'Australia/Lord_Howe', 4, 10)).toBe('2026-10-03T15:45')
})

// The last seven days of a month count as -1, even where they are also its fourth week: in
// February 2026 that starts with the 22nd, in March with the 25th.
test.each([
  [2026, 2, 22, -1],
  [2026, 2, 21, 3],
  [2026, 3, 24, 4],
  [2026, 3, 25, -1],
])('%i-%i-%i is in week %i of its month', (y, mo, d, week) => {
  expect(weekOfMonth({ y, mo, d })).toBe(week)
})

test('the last Friday of a month that begins with one is its fifth', () => {
  expect(nthWeekdayOfMonth(2026, 5, -1, 5)).toBe(29)
  // February 2026 has four Fridays. Asking for a fifth gives a number past the month's end, which
  // no day in runsOnDay can equal.
  expect(nthWeekdayOfMonth(2026, 2, 5, 5)).toBeGreaterThan(28)
})

test('a schedule gets its times back from its next run', () => {
  const run = Date.parse('2026-03-09T08:05Z')
  const timezone = 'Europe/Berlin'
  const weekly = { cadence: 'weekly', timezone, recurrence: { days: ['fri', 'mon', 'fri', 'x'] } }
  const read = cadenceFromRunTime(run, weekly)
  // Berlin is an hour ahead of UTC on this day, hence 09:05. The unknown key is dropped, while
  // order and duplicates stay as given.
  expect(read).toMatchObject({ time: '09:05', date: '2026-03-09', days: [5, 1, 5] })
  // Going through the fixed order of weekdays puts Monday first and removes the second Friday.
  expect(cadenceRecurrence(read)).toEqual({ days: ['mon', 'fri'] })
  expect(cadenceRecurrence({ ...read, days: [] })).toBeNull()
  const byWeekday = { week: -1, weekday: 'fri' }
  const monthly = cadenceFromRunTime(run, { cadence: 'monthly', recurrence: byWeekday })
  expect(cadenceRecurrence(monthly)).toEqual(byWeekday)
  // The 31st must survive a run on the 9th. Taken from the run, the day would shrink for good
  // after a short month.
  const byDay = cadenceFromRunTime(run, { cadence: 'monthly', recurrence: { monthDay: 31 } })
  expect(cadenceRecurrence(byDay)).toEqual({ monthDay: 31 })
  // 22:40Z is 23:40 in Berlin, so the next full hour crosses into another day and another month.
  expect(nextTopOfHour(Date.parse('2026-01-31T22:40Z'), timezone)).toMatchObject({
    cadence: 'daily',
    time: '00:00',
    date: '2026-02-01',
    monthDay: 1,
  })
})

test.each<[Partial<ScheduleCadence>, string]>([
  [{}, 'Every day at 9:00 AM'],
  [{ cadence: 'once' }, 'Once, on Sun, Mar 8 at 9:00 AM'],
  [{ cadence: 'once', date: '' }, 'Once at 9:00 AM'],
  [{ cadence: 'hourly', time: '15:07' }, 'Every hour at :07'],
  [{ cadence: 'weekly', days: [0, 3, 1] }, 'Every Monday, Wednesday, and Sunday at 9:00 AM'],
  [{ cadence: 'weekly', days: [] }, 'Every week at 9:00 AM'],
  [{ cadence: 'monthly', monthDay: 28 }, 'Every month on day 28 at 9:00 AM'],
  [
    { cadence: 'monthly', monthDay: 29 },
    'Every month on day 29, or the last day of a shorter month, at 9:00 AM',
  ],
  [
    { cadence: 'monthly', monthBy: 'weekday', week: -1, weekday: 5 },
    'Every month on the last Friday at 9:00 AM',
  ],
  [{ cadence: 'fortnightly' }, ''],
])('%j reads "%s"', (change, expected) => {
  // The formatted time can hold a narrow no-break space before AM, which would not equal the plain
  // space in the expected text.
  expect(describeCadence(cadence(change)).replaceAll('\u202f', ' ')).toBe(expected)
})

test('zones are called by their city, and unknown ones are this machine’s', () => {
  expect(timeZoneLabel('America/Argentina/Buenos_Aires')).toBe('Buenos Aires time')
  expect(timeZoneLabel('Etc/UTC')).toBe('UTC')
  for (const zone of ['', 'local', 'Mars/Base']) {
    expect(timeZoneLabel(zone)).toBe(timeZoneLabel(localTimeZone()))
  }
  const choices = timeZoneChoices('Asia/Tokyo')
  expect(choices.slice(-2)).toEqual(['UTC', 'Asia/Tokyo'])
  // UTC is offered anyway, so choosing it under its other name must not list a zone twice.
  expect(new Set(timeZoneChoices('Etc/UTC')).size).toBe(timeZoneChoices('Etc/UTC').length)
})

// Exactly six days ahead still gets the weekday alone. One minute more adds the date, well before
// the same weekday comes round again.
test('a run within six days is called by its weekday alone', () => {
  const now = Date.parse('2026-03-02T09:00Z')
  const label = (time: string) =>
    formatRunTime(Date.parse(time), now, 'UTC').replaceAll('\u202f', ' ')
  expect(label('2026-03-08T09:00Z')).toBe('Sun 9:00 AM')
  expect(label('2026-03-08T09:01Z')).toBe('Sun, Mar 8 9:01 AM')
})
