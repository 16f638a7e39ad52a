import { expect, it } from 'vitest'
import { titleOf } from './create'

it.each([
  ['Fix this:\n\n  the total   is wrong\n', 'Fix this: the total is wrong'],
  ['a'.repeat(72), 'a'.repeat(72)],
  ['a'.repeat(73), `${'a'.repeat(71)}…`],
  [`${'a'.repeat(70)}🙂 and more`, `${'a'.repeat(70)}…`],
])('names a task after all that was asked for', (prompt, title) => {
  expect(titleOf(prompt)).toBe(title)
})
