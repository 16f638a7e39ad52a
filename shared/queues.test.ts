import { setImmediate as aMoment } from 'node:timers/promises'
import { describe, expect, it } from 'vitest'
import { oneAtATime, openQueues } from './queues'

const ways = {
  oneAtATime: () => oneAtATime(),
  openQueues: () => {
    const turns = openQueues()
    return <T>(task: () => Promise<T>) => turns.take('one', task)
  },
}

describe.each(Object.entries(ways))('%s', (_name, open) => {
  it('runs one task after the other, also after one that failed', async () => {
    const inTurn = open()
    const seen: string[] = []
    const task = (name: string) => async () => {
      seen.push(`${name} begins`)
      await aMoment()
      seen.push(`${name} ends`)
      if (name === 'second') throw new Error('It failed.')
      return name
    }
    const all = ['first', 'second', 'third'].map((name) => inTurn(task(name)))
    const ends = await Promise.allSettled(all)
    expect(ends.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
    expect(seen).toEqual(
      ['first', 'second', 'third'].flatMap((name) => [`${name} begins`, `${name} ends`]),
    )
  })

  it('hands no task what the one before has brought', async () => {
    const inTurn = open()
    const task = async (given = 'nothing') => given
    await inTurn(async () => 'something')
    expect(await inTurn(task)).toBe('nothing')
  })
})
