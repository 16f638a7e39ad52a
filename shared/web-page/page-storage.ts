/** Where the page counts what it changes in the browser's storage, so that of two copies the newer one counts. */
export const STORAGE_CHANGES_KEY = 'vekko.storageChanges'

/** The app is about to end: what stands in the page's fields is written down now. */
export const SAVE_NOW_EVENT = 'brisel:save-now'

/** Run in the page, it answers once all is written for which the page had to ask somebody else. */
export const SAVE_NOW_SOURCE = `(async () => {
  const waits = []
  dispatchEvent(new CustomEvent('${SAVE_NOW_EVENT}', { detail: waits }))
  await Promise.all(waits)
})()`
