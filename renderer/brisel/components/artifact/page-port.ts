/** What the app and a page that the agent made say to each other. */
import { isRecord, type JsonRecord } from '../../../../shared/json'

export interface PagePort {
  /** The frame whose page is heard. The one before it is not any more. */
  readonly attach: (frame: HTMLIFrameElement) => () => void
  readonly post: (message: { readonly type: string } & JsonRecord) => void
  readonly listen: (hear: (message: JsonRecord) => void) => () => void
}

export function createPagePort(): PagePort {
  const listeners = new Set<(message: JsonRecord) => void>()
  let frame: HTMLIFrameElement | null = null
  const hear = (event: MessageEvent<unknown>) => {
    // Whoever sent it is known before its content is read, which may be very large.
    if (!frame || event.source !== frame.contentWindow) return
    const { data } = event
    if (!isRecord(data) || data['source'] !== 'vekko-preview') return
    for (const listener of listeners) listener(data)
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
    // The page has no origin of its own that could be named here.
    post: (message) =>
      frame?.contentWindow?.postMessage({ ...message, source: 'vekko-preview-parent' }, '*'),
    listen(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
