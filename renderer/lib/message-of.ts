/** What a failure says of itself. Empty where it says nothing. */
export const messageOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : ''
