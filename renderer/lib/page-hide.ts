/** Runs when the page may be about to go: the last moment at which something can be kept. */
export function onPageHide(run: () => void): void {
  window.addEventListener('pagehide', run)
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') run()
  })
}
