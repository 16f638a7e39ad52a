import { expect, test } from 'vitest'
import { noteArrival, noteWay, tabLeadsOut } from './tab-key'

test.each([
  ['Tab', false],
  ['Escape Tab', true],
  ['Escape Shift Tab', true],
  ['Escape Tab Tab', true],
  ['Escape a Tab', false],
  ['Escape Tab a Tab', false],
])('in a list, after %s the last Tab leads out: %s', (keys, expected) => {
  noteArrival()
  const answers = keys.split(' ').map((key) => {
    const leadsOut = tabLeadsOut({ key })
    noteWay({ key, defaultPrevented: key === 'Tab' && !leadsOut })
    return leadsOut
  })
  expect(answers.at(-1)).toBe(expected)
})
