/**
 * The page's tests share one DOM in each worker, which takes longer to make than most of them run.
 * Each file finds it as new: no modules, elements, storage, clocks or globals of the one before.
 */
import { cleanup, configure } from '@testing-library/react'
import { afterAll, afterEach, vi } from 'vitest'

/** What a file leaves running would write into the storage of the next one. */
function endTimersOfLastFile(): void {
  const kept = globalThis as { [RUNNING]?: Set<NodeJS.Timeout> }
  for (const timer of kept[RUNNING] ?? []) clearTimeout(timer)
  kept[RUNNING]?.clear()
  if (kept[RUNNING]) return
  const running = (kept[RUNNING] = new Set())
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const begin = globalThis[name] as (...given: readonly unknown[]) => NodeJS.Timeout
    const noted = (...given: readonly unknown[]) => {
      const timer = begin(...given)
      running.add(timer)
      return timer
    }
    Object.assign(globalThis, { [name]: Object.assign(noted, begin) })
  }
}
const RUNNING = Symbol.for('brisel.running-timers')

vi.resetModules()
// A busy machine makes a test slow, not wrong.
configure({ asyncUtilTimeout: 60_000 })
vi.useRealTimers()
endTimersOfLastFile()
vi.unstubAllGlobals()
vi.restoreAllMocks()
// A few files ask for Node's own surroundings.
if ('document' in globalThis) {
  cleanup()
  document.head.replaceChildren()
  document.body.replaceChildren()
  for (const element of [document.documentElement, document.body]) {
    for (const name of element.getAttributeNames()) element.removeAttribute(name)
  }
  localStorage.clear()
  sessionStorage.clear()
  history.replaceState(null, '', '/')
}
afterEach(cleanup)
// A module that still loads would begin amid the next file, without what that file stands on.
afterAll(async () => {
  endTimersOfLastFile()
  await vi.dynamicImportSettled()
})
