/** A task that begins here has an id of the window's own until the server names it. */
const BEGINNING = 'tmp-'

export const makeTemporaryId = (): string => `${BEGINNING}${Date.now()}`
export const isTemporaryId = (id: string | null | undefined): boolean =>
  id?.startsWith(BEGINNING) === true
