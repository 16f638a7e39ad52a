/** A task that begins here has an id of the window's own until the server names it. */
const BEGINNING = 'tmp-'

let last = 0

/** Two tasks may begin within one millisecond. */
export function makeTemporaryId(): string {
  last = Math.max(last + 1, Date.now())
  return `${BEGINNING}${last}`
}
export const isTemporaryId = (id: string | null | undefined): boolean =>
  id?.startsWith(BEGINNING) === true
