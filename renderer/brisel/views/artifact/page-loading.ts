/** How often the shown page was loaded, and where its reader then is. */
import { endAll } from '../../../lib/end-all'
import { pause } from '../../../lib/pause'
import type { ViewRecord } from '../../../../shared/web-page/preview-view'
import { createStore, type Store } from '../../../lib/store'
import type { PagePort } from '../../components/artifact/page-port'
import { createPlaceKeeper, type PlaceKeeper } from '../../components/artifact/place-keeper'
import { problemsAfter, type PageProblem } from '../../lib/artifacts/page-problems'
import type { CheckResult } from '../../state/data/page-checks'

/** Scripts that run late fail late. */
const SETTLE_MS = 3000

export interface PageLoading {
  readonly reader: PlaceKeeper
  /** What the page has reported since it began. */
  readonly problems: Store<readonly PageProblem[]>
  readonly count: Store<number>
  /** What the page opens from now on may not come. */
  readonly isExpired: Store<boolean>
  /** Loads it anew: at the place where the reader is, at its top, or elsewhere. */
  readonly load: (place?: ViewRecord | 'same' | 'top') => void
  /** To be called when the next document is about to begin, and when it has loaded. */
  readonly noteBegin: () => void
  readonly noteLoaded: () => void
  /** Loads the page to see whether it runs. */
  readonly check: (deadline: number) => Promise<CheckResult>
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

/**
 * @param loadNewest loads the page if it was changed since it was loaded, and answers whether that is so
 * @param start where in it the reader was elsewhere
 */
export function createPageLoading(
  page: PagePort,
  loadNewest: () => Promise<boolean>,
  start: ViewRecord | null = null,
): PageLoading {
  const reader = createPlaceKeeper(page)
  const problems = createStore<readonly PageProblem[]>([])
  const count = createStore(0)
  const isExpired = createStore(false)
  const waiting = new Set<() => void>()
  let next: ViewRecord | 'same' | 'top' = start ?? 'same'
  const load: PageLoading['load'] = (place = 'same') => {
    next = place
    count.set(count.get() + 1)
  }
  const nextLoad = (deadline: number) =>
    new Promise<boolean>((resolve) => {
      const done = () => resolve(true)
      waiting.add(done)
      const giveUp = () => {
        waiting.delete(done)
        resolve(false)
      }
      setTimeout(giveUp, deadline - Date.now())
    })
  return {
    reader,
    problems,
    count,
    isExpired,
    load,
    noteBegin() {
      const place = next
      next = 'same'
      if (place === 'top') reader.forget()
      else reader.keep(place === 'same' ? undefined : place)
    },
    noteLoaded() {
      for (const done of waiting) done()
      waiting.clear()
    },
    async check(deadline) {
      const loaded = nextLoad(deadline - SETTLE_MS)
      // Once only: what somebody has typed there since would be gone.
      if (!(await loadNewest())) load()
      if (!(await loaded)) return { status: 'unavailable' }
      await pause(SETTLE_MS)
      const errors = problems.get()
      return errors.length > 0 ? { status: 'failed', errors } : { status: 'passed' }
    },
    begin() {
      return endAll([
        reader.begin(),
        page.listen((message) => problems.set(problemsAfter(problems.get(), message))),
      ])
    },
  }
}
