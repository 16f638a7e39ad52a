import { expect, it } from 'vitest'
import { testFolder } from '../../testing/coding'
import { linesWith } from './files'

it('finds lines beside one that is longer than all that is read of an answer', async () => {
  const folder = testFolder({
    'a.ts': 'one\ncreateOrder()\r\n',
    'export.json': '"createOrder",'.repeat(5_000_000),
    'node_modules/a.js': 'createOrder',
  })
  const found = await linesWith(folder, 'createOrder', { most: 10 })
  expect(found.map(({ path, line, text }) => [path, line, text.length])).toEqual([
    ['a.ts', 2, 14],
    ['export.json', 1, 250],
  ])
  const short = await linesWith(folder, 'CREATEorder', { anyCase: true, most: 1 })
  expect(short[0]?.path).toBe('a.ts')
  const isIn = (path: string) => path !== 'a.ts'
  const elsewhere = await linesWith(folder, 'createOrder', { most: 1, isIn })
  expect(elsewhere[0]?.path).toBe('export.json')
})
