import { expect, test } from 'vitest'
import { changeStepFromKey } from './change-steps'

const ALT = { altKey: true }

/** What a key pressed there leads to. */
function stepAt(place: HTMLElement, key: string, held: KeyboardEventInit): number {
  let step = NaN
  const listen = (event: KeyboardEvent) => (step = changeStepFromKey(event))
  place.addEventListener('keydown', listen, { once: true })
  place.dispatchEvent(new KeyboardEvent('keydown', { key, ...held }))
  return step
}

test('Alt and an arrow lead from change to change, and write on in a field', () => {
  const { body } = document
  expect(stepAt(body, 'ArrowDown', ALT)).toBe(1)
  expect(stepAt(body, 'ArrowUp', ALT)).toBe(-1)
  expect(stepAt(body, 'ArrowDown', {})).toBe(0)
  expect(stepAt(body, 'ArrowDown', { ...ALT, shiftKey: true })).toBe(0)
  expect(stepAt(document.createElement('textarea'), 'ArrowDown', ALT)).toBe(0)
})
