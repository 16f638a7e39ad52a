import { expect, test } from 'vitest'
import { fittingArgs } from './fitting-args'

const change = { old: 'a', new: 'b' }

test.each([
  ['array', [change], [change]],
  ['array', JSON.stringify([change]), [change]],
  ['array', JSON.stringify(change), [change]],
  ['array', change, [change]],
  ['array', 'Yes', ['Yes']],
  ['array', '5', ['5']],
  ['integer', '40', 40],
  ['integer', 'many', 'many'],
  ['boolean', 'True', true],
  ['object', '{"a":1}', { a: 1 }],
  ['string', '[1]', '[1]'],
  [['string', 'null'], '5', '5'],
  [undefined, '5', '5'],
])('what a schema calls %j and came as %j becomes %j', (type, came, meant) => {
  const schema = { properties: { given: { type } } }
  expect(fittingArgs({ given: came, other: '1' }, schema)).toEqual({ given: meant, other: '1' })
})
