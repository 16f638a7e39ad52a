/**
 * Gives an Error's own message, and an empty text for anything else that was thrown.
 */
export const messageOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : ''
