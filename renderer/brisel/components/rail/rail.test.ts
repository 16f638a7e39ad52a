import { expect, test } from 'vitest'
import { artifactIcon, fileIcon, railArtifacts } from '../artifact/rail-artifacts'
import { shortAge } from './short-age'

const project = { id: 'p', name: 'Bakery' }
const made = (count: number, more: object = {}) =>
  Array.from({ length: count }, (_, at) => ({ path: `/${at}`, projectId: 'p', ...more }))
const own = { originConversationId: 'task' }

test.each([
  ['all of the task, then a few others', 9, 20, { own: 9, others: 12, hidden: 12 }],
  ['others alone, up to six', 0, 20, { own: 0, others: 12, hidden: 6 }],
  ['both, up to six together', 2, 3, { own: 2, others: 3, hidden: 0 }],
])('the rail lists %s', (_, mine, theirs, expected) => {
  const all = [...made(theirs), ...made(mine, own), ...made(3, { display: 'widget' })]
  const listed = railArtifacts([...all, { path: '/x', projectId: 'other' }], project, 'task')
  expect({
    own: listed.own.length,
    others: listed.others.length,
    hidden: listed.hiddenCount,
  }).toEqual(expected)
})

test('files show their kind', () => {
  expect(['.PY', 'csv', 'html', 'xyz', ''].map(fileIcon)).toEqual([
    'code',
    'database',
    'globe',
    'doc',
    'doc',
  ])
  expect(artifactIcon({ format: 'doc', ext: '.html' })).toBe('doc')
})

test('ages take little room', () => {
  const now = Date.parse('2026-03-01T12:00:00Z')
  const ages = [-5, 59, 60, 3599, 3600, 86_399, 86_400].map((s) => shortAge(now - s * 1000, now))
  expect(ages).toEqual(['just now', 'just now', '1m', '59m', '1h', '23h', '1d'])
  expect(shortAge('soon', now)).toBe('')
})
