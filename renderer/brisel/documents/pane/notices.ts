import { createStore, type Store } from '../../../lib/store'

export interface DocNotice {
  readonly tone: 'info' | 'warn'
  readonly text: string
  /** Offers to take back what it tells. */
  readonly undo?: boolean
}

const SHOWN_MS = 2600
const UNDO_MS = 6000

/** The one short message of a pane. A new one takes the place of the one before. */
export interface DocNotices {
  readonly shown: Store<DocNotice | null>
  readonly show: (notice: DocNotice | null) => void
  readonly warn: (text: string) => void
}

export function createNotices(): DocNotices {
  const shown = createStore<DocNotice | null>(null)
  let hiding: ReturnType<typeof setTimeout> | undefined
  const show = (notice: DocNotice | null) => {
    clearTimeout(hiding)
    shown.set(notice)
    if (notice) hiding = setTimeout(() => shown.set(null), notice.undo ? UNDO_MS : SHOWN_MS)
  }
  return { shown, show, warn: (text) => show({ tone: 'warn', text }) }
}
