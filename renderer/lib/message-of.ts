/** How the system words a failure: "ENOSPC: no space left on device, write". */
const SYSTEM_WORDS = /\bE[A-Z]{3,}: [^,]+, [a-z]+/

/** A reason from the desktop. Empty where people could not read it. */
export const readable = (reason: string | undefined): string =>
  reason === undefined || SYSTEM_WORDS.test(reason) ? '' : reason

/** What a failure says of itself to people. Empty where it says nothing. */
export const messageOf = (failure: unknown): string =>
  failure instanceof Error ? readable(failure.message) : ''
