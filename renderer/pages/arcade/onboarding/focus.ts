/** For a field that somebody goes on in as soon as it is there. */
export const focusAtOnce = (field: HTMLInputElement | null) => field?.focus()

/** For a word that a small window would leave below its edge. */
export const showAtOnce = (element: HTMLElement | null) =>
  element?.scrollIntoView({ block: 'center' })

/** For the way out of a wait that has switched off the button which began it. That goes on afterwards. */
export function focusMeanwhile(wayOut: HTMLElement | null): (() => void) | undefined {
  const before = document.activeElement
  if (!wayOut || !(before instanceof HTMLElement)) return
  wayOut.focus()
  // It is on again a moment later.
  return () => queueMicrotask(() => before.focus())
}
