/** For a field that somebody goes on in as soon as it is there. */
export const focusAtOnce = (field: HTMLInputElement | null) => field?.focus()

/** For a word that a small window would leave below its edge. */
export const showAtOnce = (element: HTMLElement | null) =>
  element?.scrollIntoView({ block: 'center' })

/** For what takes the place of a field in which somebody may be. */
export const focusWhereLost = (element: HTMLElement | null) => {
  if (document.activeElement === document.body) element?.focus()
}
