/** One function in place of several that each end something. */
export const endAll =
  (ends: readonly (() => unknown)[]): (() => void) =>
  () => {
    for (const end of ends) end()
  }
