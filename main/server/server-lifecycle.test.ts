import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { withServerLifecycle } from './server-lifecycle'

it('runs one scope at a time, in call order, past one that fails', async () => {
  const seen: string[] = []
  const step = (name: string, fails = false) =>
    withServerLifecycle(async () => {
      seen.push(`${name} in`)
      await sleep(5)
      seen.push(`${name} out`)
      if (fails) throw new Error(name)
    })
  const failed = expect(step('a', true)).rejects.toThrow('a')
  await Promise.all([failed, step('b'), step('c')])
  expect(seen).toEqual(['a in', 'a out', 'b in', 'b out', 'c in', 'c out'])
})

it('lets a scope call into itself, but not the work that outlives it', async () => {
  const seen: string[] = []
  let detached: Promise<void> = Promise.resolve()
  await withServerLifecycle(async () => {
    await withServerLifecycle(async () => void seen.push('nested'))
    detached = sleep(10).then(() => withServerLifecycle(async () => void seen.push('detached')))
  })
  await withServerLifecycle(async () => {
    await sleep(40)
    seen.push('next')
  })
  await detached
  expect(seen).toEqual(['nested', 'next', 'detached'])
})
