import { inPageLanguage } from './i18n'

/** How programs word a failure: "ENOSPC: no space left on device, write", and a refusal without words "HTTP 502". */
const SYSTEM_WORDS = /\bE[A-Z]{3,}: [^,]+, [a-z]+|^HTTP \d{3}$/

/**
 * A reason from outside the page, for people. One that the page can't say in its language stands as it came,
 * below what happened.
 * @param otherwise says what happened, in the page's language. It stands alone where people could not
 *   read the reason.
 */
export function readable(reason: string | null | undefined, otherwise = ''): string {
  if (!reason || SYSTEM_WORDS.test(reason)) return otherwise
  return inPageLanguage(reason) ?? [otherwise, reason].filter(Boolean).join('\n')
}

/** What a failure says in the words of whoever reported it: for decisions, and for models. */
export const wordsOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : ''

/** What a failure says of itself to people, or else what happened. */
export function messageOf(failure: unknown, otherwise = ''): string {
  if (!(failure instanceof Error)) return otherwise
  // What the page words itself needs no word of what happened above it.
  const isQuoted = 'isQuoted' in failure && failure.isQuoted === true
  return isQuoted ? readable(failure.message, otherwise) : readable(failure.message) || otherwise
}
