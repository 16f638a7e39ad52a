/*
 * Pins down how calendar versions are read, ordered and shown, and how they become the
 * three-number versions of the shell's updater. The tables for the updater are stricter than those
 * for reading: a text that parses as a calendar version may still have no updater form.
 */
import { expect, test } from 'vitest'
import {
  calVerToUpdaterSemVer,
  compareCalVer,
  compareUpdaterSemVer,
  newestCalVer,
  parseCalVer,
  unifiedVersion,
  versionSkewDays,
} from './version'

// The raw text is kept with its spaces and line break, and an ending such as "rc2" is ignored.
test.each([
  ['2.26.7.6.1-95-g0472770', { major: 2, seq: 1, distance: 95, sha: '0472770' }],
  ['0.26.7.6.4.dev40+g82a1da968', { major: 0, seq: 4, distance: 40, sha: '82a1da968' }],
  [' v2.26.7.6.1\n', { distance: 0, sha: '', raw: ' v2.26.7.6.1\n' }],
  ['0.26.7.23.1rc2', { d: 23, seq: 1 }],
])('reads %j', (text, fields) => expect(parseCalVer(text)).toMatchObject(fields))

test.each(['2.0.7', '2.26.7.6', 'V2.26.7.6.1', '', null])('%j is no calendar version', (text) =>
  expect(parseCalVer(text)).toBeNull(),
)

test('orders by date, release of the day and commits, never by the major number', () => {
  // The second has the lower major number but 95 commits more than the first, so it comes later.
  const inOrder = ['2.26.7.6.1', '0.26.7.6.1-95-g0472770', '2.26.7.6.2', '0.26.7.7.1', '2.27.1.1.1']
  const parsed = inOrder.map((text) => parseCalVer(text)).filter((version) => version !== null)
  expect(parsed.toReversed().toSorted(compareCalVer)).toEqual(parsed)
  // The first two are equal in order, and on a tie the earlier entry stays.
  expect(newestCalVer(['2.26.7.6.1', '0.26.7.6.1', 'x'])?.raw).toBe('2.26.7.6.1')
  expect(versionSkewDays(['2.26.7.6.1', '0.26.7.13.3', null])).toBe(7)
})

// The label is the ISO week of the Friday that starts the release week, not of the build day:
// Monday, July 6 goes back to Friday, July 3, which lies in W27.
test.each([
  ['2.26.7.6.1', '2026-W27', 'Jul 6, 2026', 'Jul 3 – Jul 9, 2026'],
  ['2.26.7.31.1', '2026-W31', 'Jul 31, 2026', 'Jul 31 – Aug 6, 2026'],
  ['2.26.8.2.1', '2026-W31', 'Aug 2, 2026', 'Jul 31 – Aug 6, 2026'],
  ['2.25.12.30.1', '2025-W52', 'Dec 30, 2025', 'Dec 26, 2025 – Jan 1, 2026'],
  ['2.27.1.1.1', '2026-W53', 'Jan 1, 2027', 'Jan 1 – Jan 7, 2027'],
  ['2.28.1.2.1', '2027-W52', 'Jan 2, 2028', 'Dec 31, 2027 – Jan 6, 2028'],
])('%s belongs to the release week %s', (version, label, buildDate, cycleRange) =>
  expect(unifiedVersion([version, 'x'])).toMatchObject({ label, buildDate, cycleRange }),
)

// Year 05 gives 050727, which loses its zero as a number and becomes 50727.
test.each([
  ['v2.26.7.27.1-3-gABC123', '2.260727.1-3.gabc123'],
  [' 2.26.07.05.1 ', '2.260705.1'],
  ['2.05.7.27.1', '2.50727.1'],
  ['2.126.7.27.1', null],
  ['2.26.13.1.1', null],
  ['2.26.7.0.1', null],
  ['2.26.7.27.1.dev4', null],
  ['2.26.7.27.1-3', null],
  [`${'9'.repeat(20)}.26.7.27.1`, null],
  [null, null],
])('%j is %j to the updater', (version, expected) =>
  expect(calVerToUpdaterSemVer(version)).toBe(expected),
)

test.each([
  ['2.260727.1', '2.260727.1-3.gabc123', 1],
  ['2.260727.1-3.gabc', '2.260727.1-5.gdef', -1],
  ['2.260727.1-3.gabc', '2.260727.1-3.gdef', 0],
  ['2.260727.1', '2.260728.0', -1],
  ['v2.260727.1', '2.260727.1', null],
])('%s against %s', (one, other, expected) => {
  const order = compareUpdaterSemVer(one, other)
  // Differences can be larger than one, such as 3 - 5 = -2, so only the sign is compared. Null and
  // 0 pass through unchanged.
  expect(order && Math.sign(order)).toBe(expected)
})
