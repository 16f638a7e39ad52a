/** What the app and a page that the agent made say to each other. */
import { isRecord, type JsonRecord } from '../../../../shared/json'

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

type Listeners = Set<(message: JsonRecord) => void>

export function createPagePort(): CommentedPagePort {
  const [listeners, commentListeners]: readonly [Listeners, Listeners] = [new Set(), new Set()]
  let frame: HTMLIFrameElement | null = null
  const hear = (event: MessageEvent<unknown>) => {
    // Whoever sent it is known before its content is read, which may be very large.
    if (!frame || event.source !== frame.contentWindow) return
    const { data } = event
    if (!isRecord(data)) return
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
      window.addEventListener('message', hear)
      return () => {
        if (frame !== attached) return
        frame = null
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
