import { SAVE_NOW_EVENT } from '../../../shared/page-storage'
import { endAll } from '../end-all'
import { onEvent } from './on-event'

/**
 * Runs when the page may be about to go: the last moment at which something can be kept. Gives back how to
 * end that.
 */
export function onPageHide(run: () => void): () => void {
  const runWhenHidden = () => {
    if (document.visibilityState === 'hidden') run()
  }
  return endAll([
    onEvent(window, 'pagehide', run),
    onEvent(document, 'visibilitychange', runWhenHidden),
    onEvent(window, SAVE_NOW_EVENT, run),
  ])
}
