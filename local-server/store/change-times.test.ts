import { expect, test } from 'vitest'
import { openChangeTimes } from './change-times'

test('a disk that does not answer keeps nobody waiting, and takes one hand at most', async () => {
  let asked = 0
  let answer: (time: number) => void = () => {}
  const look = (path: string) => {
    if (path !== '/away/a') return Promise.resolve(5)
    asked += 1
    return new Promise<number>((resolve) => (answer = resolve))
  }
  const timesOf = openChangeTimes(look)
  const first = timesOf('/away', ['/away/a', '/away/b'])
  expect(await timesOf('/here', ['/here/a'])).toEqual(new Map([['/here/a', 5]]))
  expect(await first).toEqual(new Map())
  expect(await timesOf('/away', ['/away/a'])).toEqual(new Map())
  expect(asked).toBe(1)

  answer(7)
  const later = () => timesOf('/away', ['/away/b'])
  await expect.poll(later).toEqual(new Map([['/away/b', 5]]))
})
