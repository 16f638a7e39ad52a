/** Running apps that are shown in a page end with the person's session, in all windows. */
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'

const CHANNEL = 'brisel.live-app-preview'
const CLOSE = 'close'

const open = new Set<() => void>()

/** Calls back when all of them have to close, until the returned function is called. */
export function onLiveAppsClose(close: () => void): () => void {
  const channel = new BroadcastChannel(CHANNEL)
  channel.addEventListener('message', ({ data }) => data === CLOSE && close())
  open.add(close)
  return endAll([
    () => open.delete(close),
    () => channel.close(),
    onEvent(window, 'pagehide', close),
  ])
}

export function closeLiveApps(): void {
  for (const close of open) close()
  const channel = new BroadcastChannel(CHANNEL)
  channel.postMessage(CLOSE)
  channel.close()
}
