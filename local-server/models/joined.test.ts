import { expect, test } from 'vitest'
import { joined } from './joined'

const LIST = 'Two ideas:\n\n- Lentils with rice\n- Beans with barley'

test.each([
  ['goes on in a word', LIST.slice(0, 37), LIST.slice(37)],
  ['begins its last line anew', LIST.slice(0, 37), '- Beans with barley'],
  ['begins an item anew', LIST.slice(0, 33), '- Beans with barley'],
  ['begins all anew', LIST.slice(0, 40), LIST],
  ['begins a line that has lost its beginning', LIST.slice(0, 31), '- Beans with barley'],
  ['begins two words anew', LIST.slice(0, 29), 'with rice\n- Beans with barley'],
  ['begins before two words', LIST.slice(0, 29), ' with rice\n- Beans with barley'],
  ['begins within a word', LIST.slice(0, 29), 'tils with rice\n- Beans with barley'],
  ['begins a word anew', LIST.slice(0, 20), 'Lentils with rice\n- Beans with barley'],
  ['shows from where it goes on', LIST.slice(0, 29), '... with rice\n- Beans with barley'],
])('a text that was cut off is whole where a model %s', (_, begun, rest) => {
  expect(joined(begun, rest)).toBe(LIST)
})

test.each([
  [
    '今日は天気がいいので、',
    '天気がいいので、散歩に行きます。',
    '今日は天気がいいので、散歩に行きます。',
  ],
  ['Merrily, merrily,', ' merrily, merrily', 'Merrily, merrily, merrily, merrily'],
  ['<li>a</li></ul>', '</ul>', '<li>a</li></ul></ul>'],
  ['<p>a\n  </div>', '\n</div>\n<p>', '<p>a\n  </div>\n</div>\n<p>'],
  ['go()\n  });', '\n});', 'go()\n  });\n});'],
  ['1,2\n0,0', '\n0,0\n3,4', '1,2\n0,0\n0,0\n3,4'],
  ['Two:\n- Rice with', '\n- Rice with beans', 'Two:\n- Rice with beans'],
  ['Two:\n- Red rice', '- Red rice\n- Beans', 'Two:\n- Red rice\n- Beans'],
  ['- **Red rice*', '* with beans', '- **Red rice** with beans'],
  ['* **Red rice**', '* Beans', '* **Red rice**\n* Beans'],
  ['Two:\n\n#', '# Rice', 'Two:\n\n## Rice'],
  ['0, 0, 0, ', '0, 0, 1', '0, 0, 0, 0, 0, 1'],
])('%j goes on with %j as %j', (begun, rest, whole) => {
  expect(joined(begun, rest)).toBe(whole)
})
