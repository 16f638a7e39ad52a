import { expect, test } from 'vitest'
import { joined } from './joined'

const LIST = 'Two ideas:\n\n- Lentils with rice\n- Beans with barley'

test.each([
  ['goes on in a word', LIST.slice(0, 37), LIST.slice(37)],
  ['begins its last line anew', LIST.slice(0, 37), '- Beans with barley'],
  ['begins an item anew', LIST.slice(0, 33), '- Beans with barley'],
  ['begins all anew', LIST.slice(0, 40), LIST],
  ['begins a line that has lost its beginning', LIST.slice(0, 31), '- Beans with barley'],
])('a text that was cut off is whole where a model %s', (_, begun, rest) => {
  expect(joined(begun, rest)).toBe(LIST)
})
