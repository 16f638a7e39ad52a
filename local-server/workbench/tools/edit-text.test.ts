import { expect, it } from 'vitest'
import { editText } from './edit-text'

const FILE = 'if (a) {\n    one()  \n    two()\n}\nthree()\nthree()\n'

it.each([
  ['as it stands', 'two()', '2()', FILE.replace('two', '2')],
  [
    'without spaces at the end',
    'one()\n    two()',
    'x()\n    y()',
    FILE.replace('one()  \n    two', 'x()\n    y'),
  ],
  [
    'with other indentation',
    '\tone()\n\ttwo()',
    '\tone()\n\t\tmore()',
    FILE.replace('one()  \n    two', 'one()\n    \tmore'),
  ],
  [
    'with the numbers of its lines',
    '3:     two()\n4: }',
    '3:     2()\n4: }',
    FILE.replace('two', '2'),
  ],
])('finds a copy %s', (_, old, next, result) => {
  expect(editText(FILE, old, next)).toEqual({ ok: true, text: result })
})

it.each([
  ['three()', /occurs 2 times/],
  ['twoo()', /Nearest to it:\n[^]*two\(\)/],
  ['', /empty/],
])('refuses to guess at %j', (old, reason) => {
  const edited = editText(FILE, old, 'x')
  expect(edited).toMatchObject({ ok: false, reason: expect.stringMatching(reason) })
})

it('keeps the line ends of a file', () => {
  expect(editText('a\r\nb\r\n', 'a\nb', 'a\nc')).toEqual({ ok: true, text: 'a\r\nc\r\n' })
})
