/*
 * Answers the pane's requests by handing them to the host and its person, and returns one function
 * that ends all these answers. A request must first come from the main frame, and then what it
 * carries is tested before the host or person hears of it; a failed test throws, so nothing has
 * changed by then. Showing, hiding, placing and focusing share one queue, while the other requests
 * go straight through.
 */
import { navigableUrl, SESSION_ID_PATTERN } from '../../shared/browser/contract'
import { parseLoginAnswer, parseStageBounds } from '../../shared/browser/requests'
import { diagnostic } from '../../shared/diagnostics'
import { IPC, type RequestChannel } from '../../shared/ipc-channels'
import type { BrowserDialogAnswer, StageBounds } from '../../shared/ipc-records'
import { isRecord } from '../../shared/json'
import type { AppWindow, Off } from '../../shell/types'
import { answerFrom, type Handler } from '../system/ipc'
import { openQueues } from '../../shared/queues'
import type { InAppBrowserHost } from './host'

/** Answers the pane. What it sends is checked: bad values change nothing. */
export function answerPane(host: InAppBrowserHost, window: AppWindow): Off {
  const { person } = host
  const turns = openQueues()
  /** How large the page draws is asked of the window: a later wish must not overtake that. */
  const inOrder = <Answer>(step: () => Promise<Answer>) => turns.take('place', step)
  // Runs within a queued step, so the zoom is asked for when that step's turn comes, and a later
  // hide or move waits until the answer is in. Bad bounds throw before the window is asked.
  const viewBounds = async (given: unknown) =>
    toViewBounds(checked(parseStageBounds(given), 'bad bounds'), await window.zoom())

  const ends = [
    onPane(IPC.BROWSER_READY, () => host.pageIsReady()),
    onPane(IPC.BROWSER_SHOW, (id, bounds) =>
      inOrder(async () => person.show(session(id), await viewBounds(bounds))),
    ),
    onPane(IPC.BROWSER_HIDE, () => inOrder(async () => person.hide())),
    onPane(IPC.BROWSER_SET_BOUNDS, (bounds) =>
      inOrder(async () => person.setBounds(await viewBounds(bounds))),
    ),
    onPane(IPC.BROWSER_NAVIGATE, (id, where) => {
      // Only these three exact words pass. Addresses go by way of BROWSER_OPEN, where they are
      // checked as such.
      require(['back', 'forward', 'reload'].includes(where), 'bad navigation')
      return person.navigate(session(id), where)
    }),
    onPane(IPC.BROWSER_OPEN, (id, url, isOffer) =>
      person.open(
        session(id),
        url === null ? null : checked(navigableUrl(url), 'bad url'),
        isOffer === true,
      ),
    ),
    onPane(IPC.BROWSER_ACTIVATE_TAB, (id, tabId) => {
      // The anchors make the whole id count: t7 and t1234 pass, t12345 and xt7 do not.
      require(/^t\d{1,4}$/.test(tabId), 'bad tab id')
      person.activateTab(session(id), tabId)
    }),
    onPane(IPC.BROWSER_TAKE_OVER, (id) => person.takeOver(session(id))),
    onPane(IPC.BROWSER_HAND_BACK, (id) => person.handBack(session(id))),
    // Only a page that shows can have it.
    onPane(IPC.BROWSER_FOCUS_PAGE, (id) => inOrder(async () => person.focusPage(session(id)))),
    onPane(IPC.BROWSER_ANSWER_LOGIN, (id, answer) =>
      person.answerLogin(
        session(id),
        answer === null ? null : checked(parseLoginAnswer(answer), 'bad answer'),
      ),
    ),
    onPane(IPC.BROWSER_ANSWER_DIALOG, (id, answer) => {
      require(isDialogAnswer(answer), 'bad answer')
      person.answerDialog(session(id), answer)
    }),
    onPane(IPC.BROWSER_ANSWER_DOWNLOAD, (id, downloadId, isWanted) => {
      // Twelve lower-case hex digits, and a real boolean: a missing answer is refused and not
      // taken for a no.
      require(/^[0-9a-f]{12}$/.test(downloadId) && typeof isWanted === 'boolean', 'bad answer')
      host.answerDownload(session(id), downloadId, isWanted)
    }),
    onPane(IPC.BROWSER_CLEAR_DATA, () => host.clearData()),
  ]
  return () => ends.forEach((end) => end())
}

/** The app's own page may ask, and no frame within it. */
const onPane = <Channel extends RequestChannel>(channel: Channel, handler: Handler<Channel>): Off =>
  answerFrom(channel, (from, ...args) => {
    // The arguments of another frame are never looked at, since the handler is called for the main
    // frame alone.
    if (from.isMain) return handler(...args)
    const event = 'browser_host_refused_ipc_from_another_frame'
    diagnostic('main.browser-host', 'WARNING', event)
    throw new Error('refused')
  })

/** The page measures in its own pixels, and the window places views in its own. */
function toViewBounds({ x, y, width, height }: StageBounds, zoom: number): StageBounds {
  // With a zoom of 1.25, an x of 10 becomes 12.5 and then 13. A width or height that rounds to 0
  // is raised to 1 by the caller.
  const scaled = (value: number) => Math.round(value * zoom)
  return {
    x: scaled(x),
    y: scaled(y),
    width: Math.max(1, scaled(width)),
    height: Math.max(1, scaled(height)),
  }
}

function require(isRight: boolean, message: string): asserts isRight {
  if (!isRight) throw new Error(message)
}

/**
 * Null alone means a refusal, as the parsers give it; other empty values would pass through.
 */
function checked<Value>(value: Value | null, message: string): Value {
  if (value === null) throw new Error(message)
  return value
}

/**
 * The type is tested first because a pattern's test turns whatever it gets into a string. The
 * assertion also lets the id be returned as a string.
 */
function session(id: unknown): string {
  require(typeof id === 'string' && SESSION_ID_PATTERN.test(id), 'bad session id')
  return id
}

/**
 * An absent text or stop is fine, but null is not, as its type reads 'object'.
 */
export const isDialogAnswer = (value: unknown): value is BrowserDialogAnswer =>
  isRecord(value) &&
  typeof value.accept === 'boolean' &&
  ['string', 'undefined'].includes(typeof value.text) &&
  ['boolean', 'undefined'].includes(typeof value.stop)
