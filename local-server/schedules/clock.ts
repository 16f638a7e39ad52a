import type { Scheduler } from './scheduler'

const CHECK_MS = 5000
/** A look that comes so late did not merely wait for a busy moment: the machine slept. */
const ASLEEP_MS = 20_000
/** The network, and what opens the person's accounts, come a little later than the app or the machine. */
const SETTLES_MS = 30_000

/** A program keeps the zone that it began in, and people travel. Unsetting it has the system asked again. */
function followTimeZone() {
  if (process.env.TZ === undefined) delete process.env.TZ
}

/** Looks now and then for what is due, but not right after a start or a waking: it would fail. */
export function watchClock({ runDue }: Scheduler): void {
  let lookedAt = Date.now()
  let settledAt = lookedAt + SETTLES_MS
  const look = () => {
    followTimeZone()
    const now = Date.now()
    if (Math.abs(now - lookedAt) > ASLEEP_MS) settledAt = now + SETTLES_MS
    lookedAt = now
    if (now < settledAt) return
    runDue().catch((error: unknown) => console.error('Schedules failed:', error))
  }
  setInterval(look, CHECK_MS).unref()
}
