const CONTROLS =
  'a[href], button, iframe, input, select, summary, textarea, [contenteditable], [tabindex]'

/** What Tab reaches, in its order. */
export const tabStops = (within: HTMLElement): readonly HTMLElement[] =>
  [...within.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) =>
      control.tabIndex >= 0 &&
      !control.matches(':disabled, [type="hidden"], [inert] *') &&
      control.getClientRects().length > 0,
  )

/** Where the work in a dialog begins: at the first control after the header's close button. */
export function firstControl(popup: HTMLElement): HTMLElement | undefined {
  const focused = document.activeElement
  if (focused instanceof HTMLElement && focused !== popup && popup.contains(focused)) return focused
  // The keyboard of a phone would come up over half of the dialog, before anybody has read it.
  if (window.matchMedia?.('(pointer: coarse)').matches) return popup
  return tabStops(popup).find((control) => !control.matches('[data-modal-close]'))
}
