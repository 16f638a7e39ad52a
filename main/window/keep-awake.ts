import type { Off, PowerMonitor, View } from '../../shell/types'
import { IPC } from '../../shared/ipc-channels'
import { answerFrom } from '../system/ipc'

/** Longer than the page's slowest poll with its slack, so that only a silent page lets go. */
export const LEASE_MS = 900_000

export interface Timers {
  set(run: () => void, ms: number): unknown
  clear(timer: unknown): void
}
const realTimers: Timers = {
  set: (run, ms) => setTimeout(run, ms).unref(),
  clear: (timer) => clearTimeout(timer as NodeJS.Timeout),
}

export interface KeepAwake {
  readonly set: (wanted: boolean) => void
  readonly release: () => void
  readonly powerChanged: () => void
  readonly active: boolean
}

/** Holds the computer awake while it is wanted and plugged in. */
export function createKeepAwake(
  power: Pick<PowerMonitor, 'keepAwake' | 'onBattery'>,
  timers: Timers = realTimers,
): KeepAwake {
  let letSleep: Off | null = null
  let lapse: unknown = null
  let wanted = false

  const hold = () => {
    const release = power.keepAwake(() => {
      // What the system took away is asked for again at the next request.
      if (letSleep === release) letSleep = null
    })
    return release
  }
  const apply = () => {
    if (wanted && !power.onBattery()) {
      letSleep ??= hold()
    } else {
      letSleep?.()
      letSleep = null
    }
  }
  const release = () => {
    if (lapse !== null) timers.clear(lapse)
    lapse = null
    wanted = false
    apply()
  }
  return {
    set(next) {
      if (!next) return release()
      wanted = true
      if (lapse !== null) timers.clear(lapse)
      lapse = timers.set(release, LEASE_MS)
      apply()
    },
    release,
    // The wish outlives a change to battery: plugging in again takes the hold without a new request.
    powerChanged: apply,
    get active() {
      return letSleep !== null
    },
  }
}

export function registerKeepAwakeHandlers(power: PowerMonitor): void {
  const lease = createKeepAwake(power)
  power.onBatteryChange(lease.powerChanged)
  const watched = new WeakSet<View>()
  answerFrom(IPC.SCHEDULE_KEEP_AWAKE, ({ view }, wanted: unknown) => {
    lease.set(wanted === true)
    if (watched.has(view)) return
    watched.add(view)
    view.onGone(lease.release)
    view.onNavigated((to) => {
      if (!to.sameDocument) lease.release()
    })
  })
}
