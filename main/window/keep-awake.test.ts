/*
 * Drives `createKeepAwake` with a clock moved by hand and a fake machine, and reads the outcome
 * from a log of 'hold' and 'let go'. `wait` moves the time on and runs the timers that are due;
 * `plug` changes the power source first and reports it after, since the lease asks the machine
 * anew at each report.
 */
import { expect, test } from 'vitest'
import { createKeepAwake, LEASE_MS } from './keep-awake'

function setUp() {
  const log: string[] = []
  const pending = new Map<number, { run: () => void; at: number }>()
  let now = 0
  let nextId = 0
  const machine = { onBattery: false, takeAway: () => {} }
  const lease = createKeepAwake(
    {
      onBattery: () => machine.onBattery,
      keepAwake: (onLost) => {
        log.push('hold')
        machine.takeAway = onLost
        return () => log.push('let go')
      },
    },
    {
      set: (run, ms) => {
        pending.set((nextId += 1), { run, at: now + ms })
        return nextId
      },
      clear: (id) => pending.delete(id as number),
    },
  )
  const wait = (ms: number) => {
    now += ms
    for (const [id, timer] of pending) {
      if (timer.at > now) continue
      pending.delete(id)
      timer.run()
    }
  }
  const plug = (plugged: boolean) => {
    machine.onBattery = !plugged
    lease.powerChanged()
  }
  return { lease, log, wait, plug, machine }
}

test('renewals keep one hold, and silence ends it', () => {
  const { lease, log, wait } = setUp()
  // The last request comes at 1,800,000 ms, twice the lease after the first. Without clearing the
  // older timer at each renewal, the hold would end at 900,000.
  for (let i = 0; i < 4; i += 1) {
    lease.set(true)
    wait(600_000)
  }
  expect(log).toEqual(['hold'])
  wait(LEASE_MS)
  expect(log).toEqual(['hold', 'let go'])
  expect(lease.active).toBe(false)
})

test('a hold that the system took away is taken again', () => {
  const { lease, log, machine } = setUp()
  lease.set(true)
  machine.takeAway()
  expect(lease.active).toBe(false)
  lease.set(true)
  expect(log).toEqual(['hold', 'hold'])
})

test('battery suspends the hold but not the wish', () => {
  const { lease, log, wait, plug } = setUp()
  plug(false)
  lease.set(true)
  expect(log).toEqual([])
  plug(true)
  plug(false)
  expect(log).toEqual(['hold', 'let go'])
  // The lease runs out on battery too, so plugging in finds no wish left.
  wait(LEASE_MS)
  plug(true)
  expect(log).toEqual(['hold', 'let go'])
})
