export const DAY_MS = 86_400_000
/** Spreadsheets count days from here. */
export const FIRST_DAY = Date.UTC(1899, 11, 30)
