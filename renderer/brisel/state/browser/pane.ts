/** The browser beside the screen: whose it is, and where it has room. */
import { endAll } from '../../../lib/end-all'
import { createLatest } from '../../../lib/latest'
import { onEvent } from '../../../lib/page/on-event'
import {
  doPanesFloat,
  isMobileWindow,
  isNarrowWindow,
} from '../../../lib/page/use-viewport-breakpoints'
import { createStore, type Readable } from '../../../lib/store'
import { closeDocument, type PaneState } from '../beside'
import { gallery } from '../gallery'
import { besidePage } from '../store/beside-page'
import { selection } from '../store/selection'
import { abandonHandBack } from './hand-back'

export interface ShownBrowser {
  /** Null where none could be opened. The person may try with an address. */
  readonly sessionId: string | null
  /** Null beside a screen without a task. */
  readonly taskId: string | null
  /** It came because the agent needs the person there, and goes when that is over. */
  readonly isCalled?: boolean
  /** Nothing has been opened in it. */
  readonly isBlank?: boolean
}

export const shownBrowser = createStore<ShownBrowser | null>(null)

/** On a phone it fills the screen, or waits as one row above the chat. */
export const isBrowserDocked = createStore(false)

/** Opening one takes a moment, in which the person may want another, or none. */
export const beginOpening = createLatest()

export function placeBrowser(shown: ShownBrowser): void {
  // The two have one place.
  if (!shown.isCalled) closeDocument()
  isBrowserDocked.set(false)
  shownBrowser.set(shown)
}

/** What came because the person was needed is theirs once they use it, and stays. */
export function keepBrowser(): void {
  const shown = shownBrowser.get()
  if (shown?.isCalled) placeBrowser({ ...shown, isCalled: false })
}

export function takeBrowserAway(): void {
  beginOpening()
  besidePage.set(null)
  abandonHandBack(shownBrowser.get()?.sessionId ?? null)
  shownBrowser.set(null)
}

function hasRoom(): boolean {
  if (selection.get().route === 'task') return !doPanesFloat()
  return !isNarrowWindow() && !gallery.get().isOpen
}

export const browserPane: PaneState = {
  get() {
    if (!shownBrowser.get()) return 'away'
    if (isMobileWindow()) return 'over'
    return hasRoom() ? 'column' : 'drawer'
  },
  subscribe: (changed) =>
    endAll([
      shownBrowser.subscribe(changed),
      selection.subscribe(changed),
      gallery.subscribe(changed),
      onEvent(window, 'resize', changed, { passive: true }),
    ]),
}

/** It lies over the screen, and a web page in it above everything of ours. */
export const isBrowserOnTop: Readable<boolean> = {
  get() {
    const place = browserPane.get()
    return place === 'drawer' || (place === 'over' && !isBrowserDocked.get())
  },
  subscribe: (changed) =>
    endAll([browserPane.subscribe(changed), isBrowserDocked.subscribe(changed)]),
}
