/** Whoever has emptied a field by the button in it goes on writing there. */
export const focusField = (button: HTMLElement): void =>
  button.closest('.field-group')?.querySelector('input')?.focus()
