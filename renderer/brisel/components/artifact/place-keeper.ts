/** Leads the reader of a page back to their place when the page is built anew. */
import type { ViewRecord } from '../../../../shared/web-page/preview-view'
import { createStore, type Store } from '../../../lib/store'
import { parseViewRecord } from '../../lib/artifacts/view-record'
import type { PagePort } from './page-port'

/** Whoever comes back later starts at the top. */
const KEPT_MS = 60_000

export interface Place {
  /** Null where it is not known. */
  readonly view: ViewRecord | null
  /** Grows when the reader went elsewhere or the place was lost, and not when they were led back. */
  readonly seq: number
}

export interface PlaceKeeper {
  readonly place: Store<Place>
  /** To be called before the page is built anew. Without a view, the last one that the page told. */
  readonly keep: (view?: ViewRecord | null) => void
  readonly forget: () => void
  /** Once the reader is back, or there is nowhere to go back to. */
  readonly whenRestored: () => Promise<void>
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

export function createPlaceKeeper(page: PagePort): PlaceKeeper {
  const place = createStore<Place>({ view: null, seq: 0 })
  let kept: { readonly view: ViewRecord; readonly at: number } | null = null
  let restoring: ViewRecord | null = null
  let isBack = false
  let waiting: (() => void)[] = []

  const release = () => {
    const released = waiting
    waiting = []
    for (const go of released) go()
  }
  const adopt = (view: ViewRecord | null, hasMoved: boolean) =>
    place.set({ view, seq: place.get().seq + (hasMoved ? 1 : 0) })
  const lose = () => {
    if (place.get().view) adopt(null, true)
  }
  const reset = () => {
    kept = null
    restoring = null
    isBack = false
  }
  const forget = () => {
    reset()
    release()
  }

  const start = () => {
    const last = kept
    reset()
    if (last && Date.now() - last.at < KEPT_MS) {
      restoring = last.view
      page.post({ type: 'restore', view: last.view })
      adopt(last.view, false)
      return
    }
    release()
    lose()
  }
  const hear = (message: Readonly<Record<string, unknown>>) => {
    const { type, status } = message
    if (type === 'document-start') return start()
    if (type === 'view-restored') {
      if (!restoring) return
      restoring = null
      isBack = status === 'ok'
      release()
      if (status !== 'ok' && status !== 'mismatch') lose()
      return
    }
    const view = parseViewRecord(message)
    if (!view) return
    // The first place that is told after the way back is the one that was led to.
    if (JSON.stringify(view) !== JSON.stringify(place.get().view)) adopt(view, !isBack)
    isBack = false
  }

  return {
    place,
    keep(view = place.get().view) {
      kept = view && { view, at: Date.now() }
      if (!kept) release()
    },
    forget,
    whenRestored: () =>
      kept || restoring ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve(),
    begin() {
      const end = page.listen(hear)
      return () => {
        end()
        forget()
      }
    },
  }
}
