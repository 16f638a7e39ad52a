import { expect, test } from 'vitest'
import { holdQuitWriters, registerQuitFlush, registerQuitHold, runQuitFlushes } from './quit-flush'

test('waits for every writer, but not for ever', async () => {
  const log: string[] = []
  registerQuitHold(() => {
    log.push('held')
    return () => log.push('resumed')
  })
  holdQuitWriters()()
  expect(log).toEqual(['held', 'resumed'])

  registerQuitFlush(() => Promise.reject(new Error('full disk')))
  registerQuitFlush(() => {
    throw new Error('broken')
  })
  expect(await runQuitFlushes()).toBe(true)

  registerQuitFlush(() => new Promise(() => {}))
  expect(await runQuitFlushes(20)).toBe(false)
})
