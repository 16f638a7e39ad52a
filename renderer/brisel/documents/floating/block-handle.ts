/** The button beside a block that opens its menu. */
export const handleOf = (id: string): HTMLElement | null =>
  document.querySelector<HTMLElement>(`[data-block-id="${id}"] > .doc-gutter [aria-haspopup]`)

/** The way out of a text in which Tab has a meaning of its own: from the handle it leads on. */
export const focusHandleAround = (inside: Element): void =>
  handleOf(inside.closest<HTMLElement>('[data-block-id]')?.dataset['blockId'] ?? '')?.focus()
