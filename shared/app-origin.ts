/** The origin of the app's own page on the desktop. It stays the same over restarts and updates. */
export const APP_ORIGIN = 'http://app.localhost'

/**
 * Where that page asks the local server. The shell leads this name there at every port, so the cookie by
 * which it knows the page reaches no other program.
 */
export const SERVER_ALIAS = 'server.app.localhost'
