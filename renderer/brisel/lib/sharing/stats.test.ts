/*
 * Checks the wording of durations, clocks, shares and chart scales at the values where rounding or
 * a change of unit matters. The last test takes raw server records through both readers and into
 * the merge of section times, so it covers the three together.
 */
import { expect, test } from 'vitest'
import { mergeSectionTimes, readStats, readViewerDetail } from './stats'
import { axisScale, formatPercent, formatStatsClock, formatStatsDuration } from './stats-format'

test.each([
  [59.6, '1m'],
  [200, '3m 20s'],
  [3599.5, '1h'],
  [3660, '1h 1m'],
  [7205, '2h'],
  [-1, '—'],
])('%s seconds last %s', (seconds, expected) => {
  expect(formatStatsDuration(seconds)).toBe(expected)
})

test('clocks and shares are read alike everywhere', () => {
  // These two values lie on either side of the point where tenths give way to whole seconds.
  expect(formatStatsClock(59.94, { fraction: true })).toBe('00:59.9')
  expect(formatStatsClock(59.95, { fraction: true })).toBe('01:00')
  expect(formatStatsClock(3725)).toBe('1:02:05')
  expect([formatPercent(1.2), formatPercent(0.456), formatPercent(null)]).toEqual([
    '100%',
    '46%',
    '—',
  ])
})

test.each([
  [0, 1, [0, 1]],
  [0.4, 0.4, [0, 0.2, 0.4]],
  [100, 120, [0, 60, 120]],
  [50_000, 54_000, [0, 18_000, 36_000, 54_000]],
])('a chart up to %s ends at %s', (max, top, ticks) => {
  expect(axisScale(max)).toMatchObject({ top, ticks })
})

test('the time on a page is that of all visits, also of pages that are gone', () => {
  const { sections } = readStats({
    analytics: {
      visits: 2,
      sections: [
        { key: 'b', index: 1, label: 'Two' },
        { key: 'a', index: 0 },
      ],
    },
  })
  const { visits } = readViewerDetail({
    visits: [
      { sections: [{ key: 'a', seconds: 2, label: 'One' }] },
      {
        sections: [
          { key: 'a', seconds: 3 },
          { key: 'x', index: 0, seconds: 9 },
        ],
      },
    ],
  })
  // Page a sums 2 and 3 and takes its label from a visit, as the outline has none. Page b had no
  // visit and stays at 0. Page x is not in the outline, so it comes last despite its index of 0.
  expect(
    mergeSectionTimes(sections, visits).map(({ key, label, seconds }) => [key, label, seconds]),
  ).toEqual([
    ['a', 'One', 5],
    ['b', 'Two', 0],
    ['x', '', 9],
  ])
})
