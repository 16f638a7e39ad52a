/*
 * Checks the queue with promises that are settled by hand, so that the test decides when a place
 * comes free.
 */
import { expect, test } from 'vitest'
import { fewAtOnce } from './few-at-once'

test('a long list asks four questions at a time, each once, and none that nobody waits for', async () => {
  const asked: number[] = []
  const answers: (() => void)[] = []
  const queue = fewAtOnce<number>((key) => {
    asked.push(key)
    return new Promise((resolve) => answers.push(() => resolve(null)))
  })
  // The second 5 falls together with the one still waiting, and the second 1 is refused while 1
  // runs.
  for (const key of [1, 2, 3, 4, 5, 5, 1, 6]) queue.add(key)
  expect(asked).toEqual([1, 2, 3, 4])
  answers[0]?.()
  await expect.poll(() => asked).toEqual([1, 2, 3, 4, 5])
  queue.clear()
  answers[1]?.()
  await new Promise((resolve) => setTimeout(resolve, 0))
  expect(asked).toHaveLength(5)
})
