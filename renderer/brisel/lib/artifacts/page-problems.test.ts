/*
 * Feeds messages of a page through the reducer one by one and compares the list of problems that
 * remains. The cases cover wording, repeats, the pairing of a blocked address with its failed
 * load, the limits of the list, and the short name of a place.
 */
import { expect, test } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import { problemPlace, problemsAfter, type PageProblem } from './page-problems'

const collect = (messages: readonly JsonRecord[]) =>
  messages.reduce<readonly PageProblem[]>(problemsAfter, [])

const blocked = { type: 'csp', violatedDirective: 'img-src', blockedURI: 'https://a.test/b.png' }
/**
 * The fragment differs from the blocked address on purpose: addresses are compared without it, so
 * both messages count as one fault.
 */
const missing = { type: 'resource', tagName: 'IMG', url: 'https://a.test/b.png#x' }
const POLICY = 'Blocked by the page security policy (img-src): https://a.test/b.png'

test.each<[string, readonly JsonRecord[], readonly string[]]>([
  [
    'a rejection says what it is, once',
    [{ type: 'rejection', message: ' no ' }],
    ['Unhandled promise rejection: no'],
  ],
  [
    'a refused request tells its status',
    [{ type: 'http', url: '/menu', status: 500, body: 'out' }],
    ['GET /menu → 500: out'],
  ],
  ['a request without a status tells nothing', [{ type: 'http', url: '/menu' }], []],
  [
    'the policy takes the place of what it blocked',
    [missing, { type: 'error', message: 'e' }, blocked],
    [POLICY, 'e'],
  ],
  ['what the policy blocked is no second fault', [blocked, missing], [POLICY]],
  [
    'the same is told once',
    [
      { type: 'error', message: 'e', line: 1 },
      { type: 'error', message: 'e', line: 1 },
    ],
    ['e'],
  ],
  [
    'sizes and nonsense are no problems',
    [{ type: 'size', content: 3 }, { type: 'csp' }, { type: 'console' }],
    [],
  ],
])('%s', (_, messages, expected) => {
  expect(collect(messages).map(({ message }) => message)).toEqual(expected)
})

test('a noisy page cannot fill the list', () => {
  const logs = Array.from({ length: 9 }, (_, at) => ({ type: 'console', message: `log ${at}` }))
  // Five of the nine logs are kept, which leaves room for 15 errors. Messages are cut to 300
  // characters before they are compared, so error 11 equals error 1, a row of ones, and is
  // dropped. The last to fit is therefore error 15.
  const errors = Array.from({ length: 30 }, (_, at) => ({
    type: 'error',
    message: `${at}`.repeat(400),
  }))
  const problems = collect([...logs, ...errors])
  expect(problems.filter(({ type }) => type === 'console')).toHaveLength(5)
  expect(problems).toHaveLength(20)
  expect(problems.at(-1)?.message).toHaveLength(300)
})

test.each([
  ['https://a.test/js/menu.js?v=2', 14, 'menu.js:14'],
  ['BLOB:https://a.test/x', 12, 'line 12'],
  ['about:srcdoc', 0, ''],
  ['', 4, ''],
])('%s line %i is "%s"', (file, line, place) => expect(problemPlace({ file, line })).toBe(place))
