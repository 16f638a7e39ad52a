/** What the app and a page that the agent made say to each other. */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { onEvent } from '../../../lib/page/on-event'

export interface PagePort {
  /** The frame whose page is heard. The one before it is not any more. */
  readonly attach: (frame: HTMLIFrameElement) => () => void
  readonly post: (message: { readonly type: string } & JsonRecord) => void
  readonly listen: (hear: (message: JsonRecord) => void) => () => void
}

export interface CommentedPagePort extends PagePort {
  /** What its comment layer and the app say to each other. */
  readonly comments: Pick<PagePort, 'post' | 'listen'>
}

/** What is done in the person's name. No page does that by itself. */
const NEEDS_PRESS = new Map([
  ['vekko-preview', ['save', 'submit', 'beside']],
  ['vekko-comments', 'create reply status edit delete edit-reply delete-reply'.split(' ')],
])
const needsPress = ({ source, type }: JsonRecord): boolean =>
  NEEDS_PRESS.get(textOf(source))?.includes(textOf(type)) === true

/** The shell tells of presses in a frame (`shell/view/watch.js`). An older one doesn't, nor does a browser. */
const arePressesTold = (): boolean =>
  !window.dispatchEvent(new Event('frame-press-told', { cancelable: true }))

type Listeners = Set<(message: JsonRecord) => void>

export function createPagePort(): CommentedPagePort {
  const [listeners, commentListeners]: readonly [Listeners, Listeners] = [new Set(), new Set()]
  let frame: HTMLIFrameElement | null = null
  let isPressed = false
  let stopWatching = () => {}
  /** Each press is good for one thing, however long the page works on it. Several files can come at once. */
  const mayAct = ({ type }: JsonRecord) => {
    const isUsual =
      type === 'save' || type === 'beside' ? navigator.userActivation.isActive : !arePressesTold()
    const may = isPressed || isUsual
    isPressed = false
    return may
  }
  const hear = (event: MessageEvent<unknown>) => {
    // Whoever sent it is known before its content is read, which may be very large.
    if (!frame || event.source !== frame.contentWindow) return
    const { data } = event
    if (!isRecord(data) || (needsPress(data) && !mayAct(data))) return
    if (data['source'] === 'vekko-preview') for (const listener of listeners) listener(data)
    if (data['source'] !== 'vekko-comments') return
    for (const listener of commentListeners) listener(data)
  }
  // The page has no origin of its own that could be named here.
  const post = (message: JsonRecord) => frame?.contentWindow?.postMessage(message, '*')
  const listenIn = (heard: Listeners) => (listener: (message: JsonRecord) => void) => {
    heard.add(listener)
    return () => heard.delete(listener)
  }
  return {
    attach(attached) {
      frame = attached
      stopWatching()
      isPressed = false
      stopWatching = onEvent(attached, 'frame-press', () => {
        isPressed = true
      })
      window.addEventListener('message', hear)
      return () => {
        if (frame !== attached) return
        frame = null
        stopWatching()
        window.removeEventListener('message', hear)
      }
    },
    post: (message) => post({ ...message, source: 'vekko-preview-parent' }),
    listen: listenIn(listeners),
    comments: {
      post: (message) => post({ ...message, source: 'vekko-comments' }),
      listen: listenIn(commentListeners),
    },
  }
}
