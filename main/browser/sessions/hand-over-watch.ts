import type { PageAnswer } from '../../../shared/browser/page'
import type { HandOverWaitFor } from '../../../shared/browser/requests'

/** How often a page is looked at while somebody is asked to do something in it. */
export const WATCH_TICK_MS = 1000
/** A box may still be unticked, and a form goes on: the person must have left the browser alone. */
const WATCH_IDLE_MS = 3000

/** What a hand-over waits for, and what was seen since. */
export interface HandOverWatch {
  readonly waitFor: HandOverWaitFor
  readonly handedAt: number
  before: PageAnswer | null
  lastKey: string | null
}

interface Clock {
  readonly now: number
  readonly lastPersonInputAt: number
}

/** Takes in one more look at the page. Answers whether the browser goes back to the agent now. */
export function watchTick(watch: HandOverWatch, page: PageAnswer, clock: Clock): boolean {
  const key = pageKey(page)
  const hasSettled = key === watch.lastKey
  watch.lastKey = key
  if (!watch.before) {
    watch.before = page
    return false
  }
  const hasFinished =
    clock.lastPersonInputAt > watch.handedAt && clock.now - clock.lastPersonInputAt >= WATCH_IDLE_MS
  return hasSettled && hasFinished && waitForMet(watch.waitFor, watch.before, page)
}

/** Tells two looks apart. It holds no value of a field, only whether there is one. */
const pageKey = (page: PageAnswer): string =>
  JSON.stringify([
    page.url,
    page.elements.map(({ id, role, name, checked, value }) => [
      id,
      role,
      name,
      checked ?? null,
      Boolean(value),
    ]),
  ])

function waitForMet(waitFor: HandOverWaitFor, before: PageAnswer, now: PageAnswer): boolean {
  if ('page' in waitFor) return pageChanged(before, now)
  const element = now.elements.find(({ id }) => id === waitFor.element)
  // With the page gone on, the person has finished there.
  if (!element) return before.url !== now.url
  return waitFor.state === 'checked'
    ? element.checked === true
    : (element.value ?? '').trim() !== ''
}

/** Another address, or a good part of what can be acted on is new. */
function pageChanged(before: PageAnswer, now: PageAnswer): boolean {
  if (before.url !== now.url) return true
  const counts = new Map<string, number>()
  const count = ({ elements }: PageAnswer, by: number) => {
    for (const { role, name } of elements) {
      const key = `${role}\0${name}`
      counts.set(key, (counts.get(key) ?? 0) + by)
    }
  }
  count(before, -1)
  count(now, 1)
  const difference = [...counts.values()].reduce((sum, one) => sum + Math.abs(one), 0)
  const size = Math.max(before.elements.length, now.elements.length)
  return difference >= Math.max(3, Math.ceil(size / 5))
}
