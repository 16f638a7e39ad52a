/*
 * Drives the power monitor with a fake clock and hand-made events, then once with a real message
 * bus, and checks how supply folders are read. A sleep is played by moving the clock forward
 * without running the timers, so the next tick finds itself late.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createPowerMonitor, readSupplies } from './power'
import type { PowerSources } from './power'

// The test with the real bus needs timers that run, so the fake ones must not outlive their test.
afterEach(() => {
  vi.useRealTimers()
})

describe('the power monitor', () => {
  function begin() {
    vi.useFakeTimers()
    let tell: Parameters<PowerSources['watch']>[0] = () => {}
    const state = { onBattery: false, slept: 0 }
    const power = createPowerMonitor({
      now: () => Date.now() + state.slept,
      watch: (listener) => (tell = listener),
      readBattery: () => state.onBattery,
    })
    const seen: string[] = []
    // The first subscription starts the watching, and with it tell becomes the monitor's own
    // listener.
    power.onSuspend(() => seen.push('suspend'))
    power.onResume(() => seen.push('resume'))
    power.onBatteryChange((onBattery) => seen.push(onBattery ? 'battery' : 'mains'))
    return { state, seen, tell: (event: Parameters<typeof tell>[0]) => tell(event) }
  }

  it('takes a jump of the clock for a waking, and counts two witnesses once', () => {
    const { state, seen, tell } = begin()
    vi.advanceTimersByTime(20_000)
    expect(seen).toEqual([])
    // The next tick comes 3,600,000 ms late, far above the limit of 15,000, and counts as a
    // waking. The event told at the same moment is its second witness and is dropped.
    state.slept += 3_600_000
    vi.advanceTimersByTime(5_000)
    tell('resume')
    expect(seen).toEqual(['resume'])
    vi.advanceTimersByTime(60_000)
    tell('suspend')
    state.slept += 3_600_000
    // Here the event comes first. It also moves the last tick forward, so the ticks that follow
    // are not late.
    tell('resume')
    vi.advanceTimersByTime(10_000)
    expect(seen).toEqual(['resume', 'suspend', 'resume'])
  })

  it('hears of a waking also after the clock was set back', () => {
    const { state, seen } = begin()
    state.slept += 9 * 3_600_000
    vi.advanceTimersByTime(5_000)
    // The clock now stands hours before the last waking. The distance to it counts in both
    // directions, so the next waking is still told.
    state.slept -= 8 * 3_600_000
    vi.advanceTimersByTime(60_000)
    state.slept += 3_600_000
    vi.advanceTimersByTime(5_000)
    expect(seen).toEqual(['resume', 'resume'])
  })

  it('tells of each change of the power source once', () => {
    const { state, seen } = begin()
    state.onBattery = true
    // Three ticks read the same source, but only the first finds a change.
    vi.advanceTimersByTime(15_000)
    state.onBattery = false
    vi.advanceTimersByTime(15_000)
    expect(seen).toEqual(['battery', 'mains'])
  })

  const programs = { bus: 'dbus-daemon', listen: 'dbus-monitor', send: 'dbus-send' }
  // spawnSync sets an error when a program can't be started; then the test is skipped.
  const hasBus = Object.values(programs).every((name) => !spawnSync(name, ['--help']).error)
  it.skipIf(!hasBus)('hears the signals of the login service', async () => {
    const bus = spawn(programs.bus, ['--session', '--nofork', '--print-address'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const [address] = (await once(bus.stdout, 'data')) as [Buffer]
    // Has to be set before the first subscription, which starts dbus-monitor with this
    // environment.
    process.env.DBUS_SYSTEM_BUS_ADDRESS = address.toString().trim()
    const power = createPowerMonitor()
    const suspended = new Promise<void>((resolve) => power.onSuspend(resolve))
    const resumed = new Promise<void>((resolve) => power.onResume(resolve))
    const signal = (sleeping: boolean) =>
      spawnSync(programs.send, [
        '--system',
        '--type=signal',
        '/org/freedesktop/login1',
        'org.freedesktop.login1.Manager.PrepareForSleep',
        `boolean:${sleeping}`,
      ])
    // A bus doesn't keep signals for later listeners, and dbus-monitor may not be listening yet,
    // so the signal is repeated until one is heard.
    const repeat = setInterval(() => signal(true), 100)
    await suspended
    clearInterval(repeat)
    // Once is enough now, as the monitor has shown that it listens.
    signal(false)
    await resumed
    bus.kill()
    delete process.env.DBUS_SYSTEM_BUS_ADDRESS
  })
})

describe('the supplies of a machine', () => {
  // Each key becomes a folder and each value a file in it, laid out as the kernel does.
  const plugged = { AC: { type: 'Mains', online: '1' }, BAT0: { status: 'Charging' } }
  it.each([
    ['none', {}, false],
    ['plugged in', plugged, false],
    ['full and plugged in', { ...plugged, BAT0: { status: 'Not charging' } }, false],
    ['unplugged', { AC: { online: '0' }, BAT0: { status: 'Discharging' } }, true],
    ['only a mouse', { mouse: { status: 'Discharging', scope: 'Device' } }, false],
  ])('%s', (_, supplies: Record<string, Record<string, string>>, expected) => {
    const folder = mkdtempSync(join(tmpdir(), 'brisel-power-'))
    for (const [supply, values] of Object.entries(supplies)) {
      mkdirSync(join(folder, supply))
      for (const [name, value] of Object.entries(values))
        writeFileSync(join(folder, supply, name), `${value}\n`)
    }
    expect(readSupplies(folder)).toBe(expected)
    rmSync(folder, { recursive: true })
  })
})
