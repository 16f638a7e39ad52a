/** The origin of the app's own page on the desktop. It stays the same over restarts and updates. */
export const APP_ORIGIN = 'http://app.localhost'
