/*
 * Feeds the readers of refused requests with bodies, headers and statuses, and compares what they
 * answer.
 */
import { expect, test } from 'vitest'
import { httpRefusalText, parseErrorBody, parseRetryAfter } from './server-errors'

// In the fifth row both levels carry a code: the outer one wins, although the message comes from
// `detail`. A blank `detail` is passed over, so the title speaks.
test.each([
  ['<html>502</html>', '', null],
  ['Service down', 'Service down', null],
  ['["a"]', '', null],
  ['{"detail":[{"msg":"Too long"},{"loc":1}]}', 'Too long, {"loc":1}', null],
  ['{"detail":{"message":"No","code":"inner"},"code":"outer"}', 'No', 'outer'],
  ['{"detail":" ","title":"Title"}', 'Title', null],
  ['{"error":{"message":"Deep"},"detail":{"code":"inner"}}', 'Deep', 'inner'],
  [undefined, '', null],
])('the body %j says %j', (body, message, code) =>
  expect(parseErrorBody(body)).toEqual({ message, code }),
)

/**
 * A fixed noon makes the seconds exact: 12:00:30 is 30 away, while 11:00:00 is 3600 past and is
 * raised to 0. Thirty nines lie beyond what a Date can hold, so they give no hint.
 */
const now = Date.UTC(2026, 0, 5, 12)
test.each([
  ['120', 120, '2026-01-05T12:02:00.000Z'],
  ['Mon, 05 Jan 2026 12:00:30 GMT', 30, '2026-01-05T12:00:30.000Z'],
  ['Monday, 05-Jan-26 11:00:00 GMT', 0, '2026-01-05T11:00:00.000Z'],
  ['Mon Jan  5 12:00:30 2026', 30, '2026-01-05T12:00:30.000Z'],
  ['soon', null, null],
  ['9'.repeat(30), null, null],
  [null, null, null],
])('the hint %j means in %j seconds', (header, retry_after, retry_at) =>
  expect(parseRetryAfter(header, now)).toEqual({ retry_after, retry_at }),
)

test('a request that is too large says so in words', () => {
  const refused = { status: 413, message: '', fallback: 'API returned 413' }
  expect(httpRefusalText(refused)).toContain('Try sending less content')
  expect(httpRefusalText({ ...refused, fileUpload: true })).toContain('Pick a smaller file')
  expect(httpRefusalText({ ...refused, status: 500 })).toBe('API returned 413')
})
