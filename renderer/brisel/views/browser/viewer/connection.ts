/** The link to a browser that runs at the hosted service: its frame, and what that tells. */
import { isRecord, textOf } from '../../../../../shared/json'
import { endAll } from '../../../../lib/end-all'
import { createLatest } from '../../../../lib/latest'
import { messageOf } from '../../../../lib/message-of'
import { onEvent } from '../../../../lib/page/on-event'
import { changerOf, createStore } from '../../../../lib/store'
import { embedBrowser } from '../../../api/browse'
import {
  browserReconnectDecision,
  browserThemeMessage,
  browserViewUrl,
  type ReconnectDecision,
} from '../../../lib/browser/view'
import { abandonHandBack, registerHandBack } from '../../../state/browser/hand-back'
import type { BrowserHolder } from '../../../state/browser/control'

/** Why there is nothing to see: a reason of the service, or what kept it from being reached. */
export type ViewerStop =
  | { readonly kind: NonNullable<ReconnectDecision['stop']> | 'unexpected-address' }
  | { readonly kind: 'failed'; readonly message: string }

/**
 * The number of a frame grows by one with every address shown, so two frames with the same url can
 * still be told apart.
 */
export interface ViewerState {
  readonly frame: { readonly url: string; readonly number: number } | null
  readonly isReady: boolean
  readonly isSlow: boolean
  readonly stop: ViewerStop | null
  /** What the browser shows. Null until it has said so. */
  readonly page: string | null
}
const NOTHING: ViewerState = {
  frame: null,
  isReady: false,
  isSlow: false,
  stop: null,
  page: null,
}

export interface ViewerEvents {
  readonly onPage: (url: string) => void
  readonly onHolder: (holder: BrowserHolder) => void
  /** The person typed something into the browser that is no address. */
  readonly onAsk: (text: string) => void
}

/**
 * How long the frame may take to say it is ready, counted from retry, before the state turns slow:
 * 90 seconds.
 */
const READY_WITHIN_MS = 90_000
const LONGEST_ADDRESS = 2048
const LONGEST_REQUEST = 2000

type Post = (message: object) => void

/** @param embed asks for an address at which the browser can be seen */
export function connectViewer(
  sessionId: string,
  events: ViewerEvents,
  embed: (sessionId: string) => Promise<unknown> = embedBrowser,
) {
  const state = createStore(NOTHING)
  const change = changerOf(state)
  const latest = createLatest()
  let frame: HTMLIFrameElement | null = null
  // Passed into each decision about a closed frame and replaced by its result. Only retry sets it
  // back to zero.
  let quickCloses = 0
  let mintedAt = 0
  let count = 0
  let slow: ReturnType<typeof setTimeout> | undefined
  // Does nothing until the frame tells who holds the browser, so the other functions can call it
  // without checking.
  let endHandBack = () => {}

  // The frame has no origin of its own.
  const post: Post = (message) => frame?.contentWindow?.postMessage(message, '*')
  const tellTheme = () =>
    post(browserThemeMessage(getComputedStyle(document.body), document.body.dataset['theme'] ?? ''))

  const stopWith = (stop: ViewerStop) => {
    change({ frame: null, isReady: false, stop })
    abandonHandBack(sessionId)
  }
  // Asks for a new address and shows it. A later mint, or a rest, makes isLatest false, so an
  // answer or a failure that arrives late changes nothing.
  const mint = async () => {
    const isLatest = latest()
    endHandBack()
    change({ frame: null, isReady: false, stop: null })
    try {
      const url = browserViewUrl(await embed(sessionId), sessionId, window.location.origin)
      if (!isLatest()) return
      if (!url) return stopWith({ kind: 'unexpected-address' })
      mintedAt = Date.now()
      count += 1
      change({ frame: { url, number: count } })
    } catch (error) {
      if (isLatest()) stopWith({ kind: 'failed', message: messageOf(error) })
    }
  }
  // A fresh start, with the count of quick closes forgotten and the waiting time begun again. A
  // mint after a closed frame does not come through here, so it shares the time already running.
  const retry = () => {
    quickCloses = 0
    change({ isSlow: false })
    clearTimeout(slow)
    slow = setTimeout(() => {
      // The timer is not cleared when the frame becomes ready or stops, so it has to look at the
      // state when it fires.
      if (state.get().isReady || state.get().stop) return
      change({ isSlow: true })
      abandonHandBack(sessionId)
    }, READY_WITHIN_MS)
    void mint()
  }
  const rest = () => {
    // Called for its effect alone: it outdates a request still under way, which would otherwise
    // bring the frame back after the rest.
    latest()
    clearTimeout(slow)
    endHandBack()
    change({ frame: null, isReady: false, isSlow: false, stop: null })
  }

  // The keys are the message types the frame may send; receive looks them up by name. The values
  // in a message are unknown, so each handler reads them through a check or a conversion.
  const hear = {
    'browser-viewer-ready'() {
      endHandBack()
      change({ isReady: true, isSlow: false })
      tellTheme()
    },
    'browser-viewer-url'({ url }) {
      const page = textOf(url).slice(0, LONGEST_ADDRESS)
      change({ page })
      events.onPage(page)
    },
    'browser-viewer-ask'({ text }) {
      // Trimmed before it is cut, so blanks at the start do not use up the 2000 characters. Text
      // of blanks alone is dropped.
      const asked = textOf(text).trim().slice(0, LONGEST_REQUEST)
      if (asked) events.onAsk(asked)
    },
    'browser-viewer-control'({ holder, reason, watching }) {
      const isYours = holder === 'human'
      // The earlier registration ends before the new one is made. Any holder but 'human' is taken
      // for the agent and registers null, with no way to hand back.
      endHandBack()
      const handBack = () => post({ type: 'browser-hand-back' })
      endHandBack = registerHandBack(sessionId, isYours ? handBack : null)
      events.onHolder({
        holder: isYours ? 'human' : 'agent',
        reason: textOf(reason),
        isWatching: watching === true,
      })
    },
    'browser-viewer-closed'({ code }) {
      endHandBack()
      // Has to be read before mint runs, because mint sets isReady to false and the decision
      // depends on whether this frame had been ready.
      const decision = browserReconnectDecision({
        mintedAt,
        now: Date.now(),
        quickCloses,
        ready: state.get().isReady,
        closeCode: Number(code),
      })
      quickCloses = decision.quickCloses
      // Calls mint and not retry: retry would set quickCloses to zero, and a frame that keeps
      // closing would never reach its stop.
      if (decision.remint) void mint()
      else if (decision.stop) stopWith({ kind: decision.stop })
    },
  } satisfies Readonly<Record<string, (message: Readonly<Record<string, unknown>>) => void>>

  const receive = ({ source, data }: MessageEvent<unknown>) => {
    // Other windows can post to this one too, so the sender is compared with the frame's own
    // window. Without a frame nothing is heard.
    if (!frame || source !== frame.contentWindow || !isRecord(data)) return
    const { type } = data
    // Looks at own keys only, so a type such as 'toString' does not find a method inherited from
    // Object.
    if (typeof type === 'string' && Object.hasOwn(hear, type)) hear[type as keyof typeof hear](data)
  }
  // A hidden page gives up its frame, and coming back asks for a new address. The last known page
  // stays in the state, since rest does not touch it.
  const onVisibility = () => (document.hidden ? rest() : retry())

  return {
    state,
    retry,
    tellTheme,
    // The caller hands over the element once it is in the page, and null when it goes. With null,
    // post sends nothing and receive ignores every message.
    setFrame: (element: HTMLIFrameElement | null) => {
      frame = element
    },
    /** Gives back how to end it. */
    begin: () => {
      const look = new MutationObserver(tellTheme)
      look.observe(document.body, { attributeFilter: ['data-theme', 'data-skin', 'style'] })
      // A page that starts hidden asks for nothing yet; the visibilitychange listener calls retry
      // when it is shown.
      if (!document.hidden) retry()
      return endAll([
        onEvent(window, 'message', receive),
        onEvent(document, 'visibilitychange', onVisibility),
        onEvent(window, 'online', () => !document.hidden && retry()),
        () => look.disconnect(),
        rest,
      ])
    },
  }
}
