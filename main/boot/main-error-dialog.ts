import { diagnostic } from '../../shared/diagnostics'

const LOG = 'main.error-dialog'
const TITLE = 'An error occurred in the main process'

/** Shows a modal message and settles once it is closed. */
type ShowErrorBox = (title: string, content: string) => Promise<void> | void

/** The request that lost its network tries again by itself: nobody needs to hear of it. */
export const isChromiumNetError = (error: unknown): error is Error =>
  error instanceof Error && error.message.startsWith('net::ERR_')

/** Tells the person about a failure that nothing caught, and lets the app run on. */
export function installMainErrorDialog(showErrorBox: ShowErrorBox): void {
  const show = oneAtATime(showErrorBox)
  process.on('uncaughtException', (error: unknown, origin) => {
    if (isChromiumNetError(error)) {
      diagnostic(LOG, 'WARNING', 'uncaught_network_error', error)
    } else if (origin === 'unhandledRejection') {
      diagnostic(LOG, 'ERROR', 'unhandled_rejection', error)
    } else {
      show(`Uncaught Exception:\n${describe(error)}`)
    }
  })
}

/**
 * The app runs on behind an open dialog, so a failing timer could bury the person in dialogs: what
 * is on show or waiting is not shown once more.
 */
function oneAtATime(showErrorBox: ShowErrorBox): (content: string) => void {
  const waiting = new Set<string>()
  let last = Promise.resolve()
  return (content) => {
    if (waiting.has(content)) return
    waiting.add(content)
    last = last
      .then(() => showErrorBox(TITLE, content))
      .catch((failure: unknown) =>
        diagnostic(LOG, 'ERROR', 'uncaught_exception_could_not_be_shown', failure),
      )
      .finally(() => waiting.delete(content))
  }
}

/** Anything can be thrown, also what cannot be turned into text. */
function describe(error: unknown): string {
  try {
    return error instanceof Error
      ? (error.stack ?? `${error.name}: ${error.message}`)
      : String(error)
  } catch {
    return 'The error cannot be shown.'
  }
}
