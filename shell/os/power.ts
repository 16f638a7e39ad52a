/*
 * Turns a clock that is checked every five seconds, and the lines of a platform's own watching
 * program, into suspend, resume and battery events. The first subscription or battery question
 * starts both, once, and they run until the process ends. Wakings from either witness meet in wake
 * and power changes in setBattery, which drop the repeats before the listeners hear of them.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createListeners } from '../listeners'
import type { Off, PowerMonitor } from '../types'
import { keepAwake } from './keep-awake'
import { keepRunning, powerShellArguments } from './run'

type PowerEvent = 'suspend' | 'resume' | 'battery' | 'mains'

export interface PowerSources {
  readonly now: () => number
  readonly watch: (tell: (event: PowerEvent) => void) => void
  /** Where the source can be read at once; elsewhere the watch tells it. */
  readonly readBattery: (() => boolean) | null
}

const tickMs = 5_000
/** A timer this late has not merely waited for a busy moment: the machine slept. */
const lateMs = 15_000
/** Two witnesses of one waking count once. */
const sameWakingMs = 30_000

/** Tells of sleep, waking and the power source. Nothing is watched before somebody asks. */
export function createPowerMonitor(sources: PowerSources = systemSources()): PowerMonitor {
  const suspended = createListeners<[]>()
  const resumed = createListeners<[]>()
  const changed = createListeners<[boolean]>()
  let isOnBattery = false
  let isWatching = false
  let lastTick = 0
  // Infinitely long ago, so the first waking is never taken for a repeat.
  let lastResume = Number.NEGATIVE_INFINITY

  const wake = () => {
    // Moving the last tick keeps the next one from finding the same sleep again.
    lastTick = sources.now()
    // A clock that was wrong at a waking may have been set back by hours since.
    if (Math.abs(lastTick - lastResume) < sameWakingMs) return
    lastResume = lastTick
    resumed.emit()
  }
  const setBattery = (next: boolean) => {
    if (next === isOnBattery) return
    isOnBattery = next
    changed.emit(next)
  }
  const tick = () => {
    // With a last tick at 0, one at 5,000 is 0 late and one at 20,000 is 15,000 late, which is not
    // yet a waking. A clock set back gives a negative number and wakes nobody.
    const late = sources.now() - lastTick - tickMs
    lastTick = sources.now()
    if (late > lateMs) wake()
    if (sources.readBattery) setBattery(sources.readBattery())
  }
  const watch = () => {
    if (isWatching) return
    isWatching = true
    lastTick = sources.now()
    // The state at the start is taken over silently; only later changes are told.
    isOnBattery = sources.readBattery?.() ?? false
    // The timer alone doesn't keep the process alive.
    setInterval(tick, tickMs).unref()
    sources.watch((event) => {
      if (event === 'suspend') suspended.emit()
      else if (event === 'resume') wake()
      else setBattery(event === 'battery')
    })
  }
  const watched = <Args extends readonly unknown[]>(listeners: {
    add(listener: (...args: Args) => void): Off
  }) => {
    return (listener: (...args: Args) => void) => {
      watch()
      return listeners.add(listener)
    }
  }

  return {
    onSuspend: watched(suspended),
    onResume: watched(resumed),
    onBatteryChange: watched(changed),
    onBattery() {
      watch()
      // A fresh reading is answered but not stored, so the next tick still tells the listeners of
      // the change. Without a reader this is the last state told, and mains until the first one.
      return sources.readBattery?.() ?? isOnBattery
    },
    keepAwake,
  }
}

function systemSources(): PowerSources {
  const watcher = watchers[process.platform]
  return {
    now: Date.now,
    watch(tell) {
      // Without a watcher, wakings are still found by the late tick.
      if (!watcher) return
      keepRunning(watcher.command, (line) => {
        const event = watcher.read(line)
        if (event) tell(event)
      })
    },
    readBattery:
      process.platform === 'linux' ? () => readSupplies('/sys/class/power_supply') : null,
  }
}

/**
 * Pairs a program that keeps writing lines with the reader of those lines. Null means that a line
 * tells nothing.
 */
interface Watcher {
  readonly command: readonly string[]
  readonly read: (line: string) => PowerEvent | null
}

const watchers: Partial<Record<NodeJS.Platform, Watcher>> = {
  linux: {
    command: [
      'dbus-monitor',
      '--system',
      "type='signal',interface='org.freedesktop.login1.Manager',member='PrepareForSleep'",
    ],
    // The signal carries one boolean, printed on an indented line of its own: true before the
    // sleep, false after it. Its header line doesn't match.
    read: (line) => {
      const sleeps = /^\s+boolean (true|false)$/.exec(line)?.[1]
      return sleeps ? (sleeps === 'true' ? 'suspend' : 'resume') : null
    },
  },
  darwin: {
    command: ['pmset', '-g', 'pslog'],
    // Other lines, and sources other than these two, are passed over.
    read: (line) => {
      const source = /drawing from '(AC|Battery) Power'/.exec(line)?.[1]
      return source ? (source === 'AC' ? 'mains' : 'battery') : null
    },
  },
  win32: {
    command: [
      'powershell.exe',
      ...powerShellArguments(`
        Add-Type -AssemblyName System.Windows.Forms
        Register-CimIndicationEvent -ClassName Win32_PowerManagementEvent -SourceIdentifier power
        while (Get-Process -Id $env:BRISEL_PARENT -ErrorAction SilentlyContinue) {
          [Console]::WriteLine([System.Windows.Forms.SystemInformation]::PowerStatus.PowerLineStatus)
          $event = Wait-Event -SourceIdentifier power -Timeout 30
          if ($event) {
            [Console]::WriteLine('event ' + $event.SourceEventArgs.NewEvent.EventType)
            Remove-Event -EventIdentifier $event.EventIdentifier
          }
        }`),
    ],
    // The cast only satisfies the type: a line that isn't listed gives null. The script writes the
    // power status again at least every 30 seconds, and setBattery drops the repeats.
    read: (line) =>
      ({ Online: 'mains', Offline: 'battery', 'event 4': 'suspend', 'event 7': 'resume' } as const)[
        line as 'Online'
      ] ?? null,
  },
}

/** By the kernel's list of supplies: plugged in, or without a battery at all, counts as mains. */
export function readSupplies(folder: string): boolean {
  // A missing file reads as empty text, which equals none of the values asked for.
  const read = (supply: string, name: string) => {
    try {
      return readFileSync(join(folder, supply, name), 'utf8').trim()
    } catch {
      return ''
    }
  }
  const supplies = listFolder(folder)
  // One supply that is online settles it, even if a battery reports that it is discharging.
  if (supplies.some((supply) => read(supply, 'online') === '1')) return false
  // The batteries of a mouse or a headset say nothing about this machine.
  return supplies.some(
    (supply) => read(supply, 'status') === 'Discharging' && read(supply, 'scope') !== 'Device',
  )
}

function listFolder(folder: string): readonly string[] {
  try {
    return readdirSync(folder)
  } catch {
    // No such folder means no supplies, and so mains.
    return []
  }
}
