import { expect, test } from 'vitest'
import { namedSearchRows, recentSearchRows } from './search-items'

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

test('a schedule that runs each hour leaves room for other recent tasks', () => {
  const runs = Array.from({ length: 9 }, (_, at) => ({
    id: `run ${at}`,
    title: 'News',
    scheduledId: 'news',
    updatedAt: `2026-03-04T1${at}:00:00Z`,
    messages: [],
  }))
  const own = { id: 'own', title: 'Rye', updatedAt: '2026-03-01T08:00:00Z', messages: [] }
  expect(recentSearchRows([own, ...runs], []).map(({ id }) => id)).toEqual(['run 8', 'own'])
})
