/*
 * Keeps one `ViewStatus` current from title and history reports, the session's loading events and
 * navigations. Each source hands `change` only the fields it knows, and listeners hear of the
 * outcome only where it differs, while `now` answers at any time.
 */
import type { HistoryEnds, Report } from '../host-page/calls'
import type { Session } from '../browser/pipe'
import { createListeners } from '../listeners'
import type { Off, ViewStatus } from '../types'
import type { Loads } from './loads'

interface Followed {
  readonly targetId: string
  readonly session: Session
  readonly loads: Loads
  readonly onReport: (listener: (report: Report) => void) => Off
  readonly onHistory: (listener: (ends: HistoryEnds) => void) => Off
}

/** Follows what a window shows around a page: its title, whether it loads, and where its history leads. */
export function followStatus({ targetId, session, loads, onReport, onHistory }: Followed): {
  now(): ViewStatus
  readonly onStatus: (listener: (status: ViewStatus) => void) => Off
} {
  const listeners = createListeners<[ViewStatus]>()
  let status: ViewStatus = { title: '', loading: false, canGoBack: false, canGoForward: false }
  // The spread keeps the order of the keys, so equal states give equal text: a second `loading:
  // true` in a row tells nobody. The state is replaced and not altered, so one handed out earlier
  // stays as it was.
  const change = (next: Partial<ViewStatus>) => {
    const before = JSON.stringify(status)
    status = { ...status, ...next }
    if (JSON.stringify(status) !== before) listeners.emit(status)
  }
  onReport((report) => {
    if (report.kind === 'title') change({ title: report.title })
  })
  session.on('Page.frameStartedLoading', ({ frameId }) => {
    if (frameId === targetId) change({ loading: true })
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) change({ loading: false })
  })
  loads.onNavigated(({ sameDocument }) => {
    // A new document may have no title, and the old one must not stand over it. A move within the
    // document keeps its title.
    if (!sameDocument) change({ title: '' })
  })
  onHistory(({ canGoBack, canGoForward }) => change({ canGoBack, canGoForward }))
  return { now: () => status, onStatus: listeners.add }
}
