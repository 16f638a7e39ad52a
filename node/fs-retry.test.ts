/*
 * Checks how often a failing step is run again, and how a failed fetch is put into words.
 */
import { expect, test } from 'vitest'
import { describeFetchError } from './fetch-error'
import { retryOnTransientLock } from './fs-retry'

/**
 * The code is the message too, so the caught message can be compared with the table's first
 * column.
 */
const failure = (code: string) => Object.assign(new Error(code), { code })

// EBUSY fails twice and succeeds on the third run, EPERM gives up after the default six attempts,
// and ENOENT, which is no lock error, is not tried again.
test.each([
  ['EBUSY', 2, 3],
  ['EPERM', 99, 6],
  ['ENOENT', 99, 1],
])('a step that fails with %s %i times runs %i times', async (code, failures, runs) => {
  let run = 0
  const step = () => {
    run += 1
    if (run <= failures) throw failure(code)
    return 'done'
  }
  const result = retryOnTransientLock(step, { baseDelayMs: 1 }).catch(
    (error: Error) => error.message,
  )
  expect(await result).toBe(failures < runs ? 'done' : code)
  expect(run).toBe(runs)
})

test.each([
  [
    new Error('fetch failed', { cause: failure('ECONNREFUSED') }),
    'fetch failed (ECONNREFUSED: ECONNREFUSED)',
  ],
  [new Error('fetch failed', { cause: new Error('odd') }), 'fetch failed (odd)'],
  [new Error('fetch failed', { cause: 'text' }), 'fetch failed (text)'],
  [new Error('alone'), 'alone'],
  [null, 'null'],
])('%o reads as %s', (error, text) => {
  expect(describeFetchError(error)).toBe(text)
})
