/** As a ref: for what appears in the place of the control that was just used. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus()
