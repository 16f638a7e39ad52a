/** Who enters an address stays in the panel, though the field goes when the page comes. */
let isFieldGoing = false

export const addressEntered = (): void => {
  isFieldGoing = true
}

/** @param next what has the focus from now on, unless the person has gone elsewhere meanwhile */
export function pageHasCome(next: HTMLElement | null): void {
  const isNowhere = document.activeElement?.matches('body, [data-held-focus]')
  if (isFieldGoing && isNowhere) next?.focus()
  isFieldGoing = false
}
