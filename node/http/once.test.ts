/*
 * Checks that requests of one name share one reply, while one that follows a failure, or has no
 * name, runs its own action.
 */
import type { IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { answerOnce } from './once'
import { json, type Reply } from './replies'

test('a request that a browser sends once more is done once, unless it had failed', async () => {
  const done: string[] = []
  const once = answerOnce()
  const ask = (name: string | undefined, act: () => Reply) =>
    once({ headers: { 'x-brisel-request-name': name } } as unknown as IncomingMessage, async () => {
      done.push(name ?? 'unnamed')
      return act()
    })
  const lost = () => {
    throw new Error('Its body broke off')
  }
  // Both are asked before the first has settled, so the second waits for the same promise and its
  // `json(2)` is never made.
  const both = [ask('comment', () => json(1)), ask('comment', () => json(2))]
  expect(await Promise.all(both)).toMatchObject([{ body: 1 }, { body: 1 }])
  // A rejection makes the name forgotten, so the next `upload` runs.
  await expect(ask('upload', lost)).rejects.toThrow('broke off')
  expect(await ask('upload', () => json(3))).toMatchObject({ body: 3 })
  for (const body of [4, 5]) expect(await ask(undefined, () => json(body))).toMatchObject({ body })
  expect(done).toEqual(['comment', 'upload', 'upload', 'unnamed', 'unnamed'])
})
