import { expect, test } from 'vitest'
import { namedSearchRows } from './search-items'

test('many tasks of a name leave room for the project that has it too', () => {
  const tasks = Array.from({ length: 100 }, (_, at) => ({
    id: `${at}`,
    title: `Bakery ${at}`,
    messages: [],
  }))
  const rows = namedSearchRows('bäkery', tasks, [{ name: 'Bakery' }, { name: 'Garden' }])
  expect(rows.length).toBeLessThan(100)
  expect(rows.at(-1)).toMatchObject({ type: 'project', title: 'Bakery' })
})
