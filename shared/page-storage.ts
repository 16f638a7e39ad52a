/** Where the page counts what it changes in the browser's storage, so that of two copies the newer one counts. */
export const STORAGE_CHANGES_KEY = 'vekko.storageChanges'

/** The app is about to end: what stands in the page's fields is written down now. */
export const SAVE_NOW_EVENT = 'brisel:save-now'
