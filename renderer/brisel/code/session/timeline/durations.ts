/** Short forms that are the same in every language, since they stand among commands and file names. */

const inMinutes = (seconds: number): string =>
  seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`

/** How long a turn took. Empty where that is not known. */
export function formatWorkedDuration(start: number, end: number): string {
  const ms = end - start
  return ms > 0 && Number.isFinite(ms) ? inMinutes(Math.max(1, Math.round(ms / 1000))) : ''
}

/** How long a turn has been going on. */
export function formatRunningElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return inMinutes(seconds)
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}
