import { isTouch } from '../../lib/page/touch'

const CONTROLS =
  'a[href], button, iframe, input, select, summary, textarea, [contenteditable], [tabindex]'
const OUT_OF_REACH = ':disabled, [type="hidden"], [inert], [inert] *'

export const canHaveFocus = (element: HTMLElement): boolean =>
  element.isConnected &&
  !element.matches(OUT_OF_REACH) &&
  // Tests run where nothing is laid out.
  (element.checkVisibility?.({ visibilityProperty: true }) ?? true)

/** What Tab reaches, in its order: the element itself, or what is in it. */
export const tabStops = (within: Element): readonly HTMLElement[] =>
  [within, ...within.querySelectorAll(CONTROLS)].filter(
    (element): element is HTMLElement =>
      element instanceof HTMLElement && element.tabIndex >= 0 && canHaveFocus(element),
  )

/** Where the work in a dialog begins: at the first control after the header's close button. */
export function firstControl(popup: HTMLElement): HTMLElement | undefined {
  const focused = document.activeElement
  if (focused instanceof HTMLElement && focused !== popup && popup.contains(focused)) return focused
  // Before anybody has read the dialog.
  if (isTouch()) return popup
  return tabStops(popup).find((control) => !control.matches('[data-modal-close]'))
}
