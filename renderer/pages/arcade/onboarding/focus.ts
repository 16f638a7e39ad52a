/** For a field that somebody goes on in as soon as it is there. */
export const focusAtOnce = (field: HTMLInputElement | null) => field?.focus()
