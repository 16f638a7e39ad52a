const LONGEST_STEP_MS = 5000

interface AwakeTimer {
  /** Its time begins anew. */
  readonly refresh: () => void
  readonly end: () => void
}

/**
 * Goes off once the machine has been awake for so long. On some systems timers count its sleep as well, and go
 * off before anything is read that came meanwhile.
 */
export function startAwakeTimer(ms: number, goOff: () => void): AwakeTimer {
  const steps = Math.ceil(ms / LONGEST_STEP_MS)
  let left = steps
  const timer = setInterval(() => {
    left -= 1
    if (left > 0) return
    clearInterval(timer)
    goOff()
  }, ms / steps)
  return {
    refresh() {
      left = steps
      timer.refresh()
    },
    end: () => clearInterval(timer),
  }
}
