import { afterEach, beforeEach, expect, test } from 'vitest'
import { tabLeadsOut, watchWay } from './tab-key'

let end = () => {}
beforeEach(() => (end = watchWay()))
afterEach(() => end())

/** @returns whether the key left the list alone, where `isInList` */
function press(key: string, isInList = true): boolean {
  const leadsOut = tabLeadsOut({ key })
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  if (isInList && key === 'Tab' && !leadsOut) event.preventDefault()
  document.body.dispatchEvent(event)
  return leadsOut
}

test.each([
  ['Tab', false],
  ['Escape Tab', true],
  ['Escape Shift Tab', true],
  ['Escape Tab Tab', true],
  ['Escape a Tab', false],
  ['Escape Tab a Tab', false],
])('in a list, after %s the last Tab leads out: %s', (keys, expected) => {
  expect(
    keys
      .split(' ')
      .map((key) => press(key))
      .at(-1),
  ).toBe(expected)
})

test('who comes from beside the page with Tab passes through, and who opens or presses it writes', () => {
  press('Tab', false)
  expect([press('Tab'), press('Tab')]).toEqual([true, true])
  window.dispatchEvent(new Event('pointerup'))
  expect(press('Tab')).toBe(false)
  press('Tab', false)
  press('Enter', false)
  expect(press('Tab')).toBe(false)
})
