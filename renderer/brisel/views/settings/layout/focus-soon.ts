/** A dialog takes a lost focus to itself first. */
const AFTER_MS = 60

/** Leads the keyboard on where the control that was pressed goes away. */
export const focusSoon = (find: () => HTMLElement | null): void => {
  setTimeout(() => find()?.focus(), AFTER_MS)
}
