import { expect, test } from 'vitest'
import { json } from '../../node/http/replies'
import { openReach } from './within-reach'

test('a disk that does not answer is asked once, and holds up nobody for good', async () => {
  const asked: string[] = []
  const withinReach = openReach((folder) => {
    asked.push(folder)
    return folder === 'far' ? new Promise(() => {}) : Promise.resolve(true)
  }, 20)
  const all = ['far', 'far', 'near'].map((folder) => withinReach(folder, async () => json('There')))
  expect(await Promise.all(all)).toMatchObject([
    { status: 504 },
    { status: 504 },
    { body: 'There' },
  ])
  expect(asked).toEqual(['far', 'near'])
})
