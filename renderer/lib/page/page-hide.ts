import { SAVE_NOW_EVENT } from '../../../shared/web-page/page-storage'
import { endAll } from '../end-all'
import { onEvent } from './on-event'

/**
 * Runs when the page may be about to go: the last moment at which something can be kept. The app waits with its end
 * for the promise that it answers. Gives back how to end that.
 */
export function onPageHide(run: () => unknown): () => void {
  const runWhenHidden = () => {
    if (document.visibilityState === 'hidden') run()
  }
  const runBeforeEnd = (event: Event) => {
    const done = run()
    if (event instanceof CustomEvent && Array.isArray(event.detail)) event.detail.push(done)
  }
  return endAll([
    onEvent(window, 'pagehide', run),
    onEvent(document, 'visibilitychange', runWhenHidden),
    onEvent(window, SAVE_NOW_EVENT, runBeforeEnd),
  ])
}
