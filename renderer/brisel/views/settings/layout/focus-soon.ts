/**
 * After the dialog, which takes a lost focus to itself, and before the page looks for a neighbour of
 * what went.
 */
const AFTER_MS = 30

/** Leads the keyboard on where the control that has the focus goes away. */
export const focusSoon = (find: () => HTMLElement | null | undefined): void => {
  setTimeout(() => find()?.focus(), AFTER_MS)
}
