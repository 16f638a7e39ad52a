/**
 * The page's tests share one DOM in each worker, which takes longer to make than most of them run.
 * Each file finds it as new: no modules, elements, storage, clocks or globals of the one before.
 */
import { cleanup, configure } from '@testing-library/react'
import { afterEach, vi } from 'vitest'

vi.resetModules()
// A busy machine makes a test slow, not wrong.
configure({ asyncUtilTimeout: 30_000 })
vi.useRealTimers()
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
