/** Work of an answer that can wait until the page has nothing better to do. */

/** How long a run of steps may keep the page from a key press. */
const BUDGET_MS = 5
const LATEST_MS = 300

/** Answers whether more is left. */
type Step = () => boolean
const waiting = new Set<Step>()
let isScheduled = false

function runSteps(): void {
  isScheduled = false
  const start = performance.now()
  for (const step of waiting) {
    while (performance.now() - start < BUDGET_MS) {
      if (step()) continue
      waiting.delete(step)
      break
    }
    if (performance.now() - start >= BUDGET_MS) break
  }
  schedule()
}

function schedule(): void {
  if (isScheduled || waiting.size === 0) return
  isScheduled = true
  if ('requestIdleCallback' in window) requestIdleCallback(runSteps, { timeout: LATEST_MS })
  else setTimeout(runSteps)
}

/** Runs a step whenever the page has nothing better to do, until it says that nothing is left. */
export function whenIdle(step: Step): () => void {
  waiting.add(step)
  schedule()
  return () => waiting.delete(step)
}
