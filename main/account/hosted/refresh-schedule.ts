/** The first tries come quickly, to end before the token does. */
const RETRY_DELAY_MS = 10_000
const RETRY_MAX_DELAY_MS = 60_000
const QUICK_RETRIES = 5
/** Keeps many installs from asking at the same moment after an outage. */
const JITTER_MS = 2000

/** How long to wait before try number `attempt`, counted from 0. */
export function retryDelay(attempt: number, random = Math.random): number {
  if (attempt < QUICK_RETRIES) return RETRY_DELAY_MS
  const grown = Math.min(RETRY_DELAY_MS * 2 ** (attempt - QUICK_RETRIES + 1), RETRY_MAX_DELAY_MS)
  return Math.min(RETRY_MAX_DELAY_MS, grown + Math.floor(random() * JITTER_MS))
}

export interface Schedule {
  /** Replaces what was planned, and begins the count of tries anew. */
  readonly plan: (delayMs: number) => void
  /** Plans one more try after a failure, ever later. */
  readonly planRetry: () => void
  readonly clear: () => void
  /** Keeps the plan from being carried out, until the answer is called. */
  readonly hold: () => () => void
}

/** Carries out one thing at a time, later. */
export function createSchedule(act: () => void): Schedule {
  let timer: NodeJS.Timeout | null = null
  let dueAt: number | null = null
  let holds = 0
  let tries = 0

  const stop = () => {
    if (timer) clearTimeout(timer)
    timer = null
  }
  const start = () => {
    stop()
    if (holds > 0 || dueAt === null) return
    timer = setTimeout(
      () => {
        timer = null
        dueAt = null
        act()
      },
      // A timer that is set for longer goes off at once.
      Math.min(Math.max(0, dueAt - Date.now()), 2 ** 31 - 1),
    )
  }

  const planIn = (delayMs: number) => {
    dueAt = Date.now() + delayMs
    start()
  }

  return {
    plan(delayMs) {
      tries = 0
      planIn(delayMs)
    },
    planRetry() {
      planIn(retryDelay(tries))
      tries += 1
    },
    clear() {
      stop()
      dueAt = null
      tries = 0
    },
    hold() {
      let isHeld = true
      holds += 1
      stop()
      return () => {
        if (!isHeld) return
        isHeld = false
        holds -= 1
        start()
      }
    },
  }
}
