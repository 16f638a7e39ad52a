/*
 * Pins down what `formatMessage` makes of braces, plurals and selections, and how
 * `sourceTranslator` answers for a missing key.
 */
import { expect, test } from 'vitest'
import { formatMessage, sourceTranslator } from './translate'

const tasks = '{count, plural, =0 {none} one {# task} other {# tasks}}'
const nested = '{n, plural, other {{kind, select, a {# of a} other {# of {kind}}}}}'

// `#` is the number only inside a plural, so the first row keeps it. In the nested row, 1000 takes
// `other`, kind `b` falls back to `other`, and the count still reaches the `#` within the
// selection.
test.each([
  ['plain # text}', {}, 'plain # text}'],
  ['{name}: {gone}{zero}{off}', { name: 'x', zero: 0, off: false }, 'x: 0false'],
  [tasks, { count: 0 }, 'none'],
  [tasks, { count: 1 }, '1 task'],
  [tasks, { count: '2' }, '2 tasks'],
  [tasks, {}, 'NaN tasks'],
  ['{kind, select, a {A}}', { kind: 'b' }, ''],
  [nested, { n: 1000, kind: 'b' }, '1000 of b'],
  ['{n, plural, other {{m, plural, other {#}} of #}}', { n: 3, m: 2 }, '2 of 3'],
  ['{when, date, short}{n, number}', { when: 1, n: 2 }, ''],
])('%s with %j reads %j', (message, values, text) =>
  expect(formatMessage(message, values)).toBe(text),
)

test('a message with an open brace is refused, a missing key shown as it is', () => {
  expect(() => formatMessage('an {open', {})).toThrow('Unbalanced braces in message: an {open')
  const t = sourceTranslator<'app'>({ common: { cancel: 'Cancel' } })
  expect([t('common.cancel'), t('common.keep')]).toEqual(['Cancel', 'common.keep'])
})
