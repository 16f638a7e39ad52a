/**
 * Runs when the page may be about to go: the last moment at which something can be kept. Gives back how to
 * end that.
 */
export function onPageHide(run: () => void): () => void {
  const runWhenHidden = () => {
    if (document.visibilityState === 'hidden') run()
  }
  window.addEventListener('pagehide', run)
  document.addEventListener('visibilitychange', runWhenHidden)
  return () => {
    window.removeEventListener('pagehide', run)
    document.removeEventListener('visibilitychange', runWhenHidden)
  }
}
