import { expect, test } from 'vitest'
import { tabLeadsOut } from './tab-key'

test.each([
  ['Tab', false],
  ['Escape Tab', true],
  ['Escape Shift Tab', true],
  ['Escape Tab Tab', true],
  ['Escape a Tab', false],
])('after %s the last Tab leads out: %s', (keys, expected) => {
  const answers = keys.split(' ').map((key) => tabLeadsOut({ key }))
  expect(answers.at(-1)).toBe(expected)
})
