import { expect, test } from 'vitest'
import { platformUiEnabled } from './ui-capabilities'

test.each([
  ['desktop', undefined, true],
  ['web', undefined, false],
  ['web', true, false],
  ['web', 'true', true],
])('on %s with the flag %j: %s', (target, value, enabled) => {
  expect(platformUiEnabled(target, value)).toBe(enabled)
})
