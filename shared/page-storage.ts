/** Where the page counts what it changes in the browser's storage, so that of two copies the newer one counts. */
export const STORAGE_CHANGES_KEY = 'vekko.storageChanges'
