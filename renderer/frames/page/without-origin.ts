/**
 * Much of a browser fails in a frame without an origin, also for pages that asked before whether it is there.
 * Those that find none do without, as in older browsers.
 */
export function doWithout(): void {
  for (const name of ['serviceWorker', 'storage', 'locks'])
    Reflect.deleteProperty(Navigator.prototype, name)
  for (const name of ['caches', 'indexedDB']) Reflect.deleteProperty(window, name)
  for (const method of ['pushState', 'replaceState'] as const) {
    const change = history[method].bind(history)
    history[method] = (state, title, address) => {
      try {
        change(state, title, address)
      } catch (error) {
        // "Back" works without an address of its own.
        if (!(error instanceof DOMException) || error.name !== 'SecurityError') throw error
        change(state, title)
      }
    }
  }
}
