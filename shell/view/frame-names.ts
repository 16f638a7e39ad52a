import { setTimeout as sleep } from 'node:timers/promises'
import type { HostPage } from '../host-page/calls'
import type { Frames } from './frames'

/** How the host page numbers the frame that fills a view. */
export const MAIN_FRAME = '0'

const askAgainMs = 20
const patienceMs = 2_000

/**
 * The host page sees who sends a request, but knows frames by numbers that nobody else uses. So it
 * asks the frame itself: our script in there knows the name that we use.
 */
export function createFrameNames(page: HostPage, viewId: string, mark: string, frames: Frames) {
  const names = new Map([[MAIN_FRAME, frames.mainFrameId]])
  return async (number: string): Promise<string | null> => {
    const known = names.get(number)
    if (known !== undefined) return known
    // A frame with a process of its own may send its first requests before our script is there.
    for (const until = Date.now() + patienceMs; Date.now() < until; await sleep(askAgainMs)) {
      const name = await page.call('nameFrame', viewId, number, mark).catch(() => null)
      if (name === '') continue
      // Frames that share the page's process also share its script, which can't tell them apart.
      if (name === null || name === frames.mainFrameId) return null
      await frames.appeared(name)
      names.set(number, name)
      return name
    }
    return null
  }
}
