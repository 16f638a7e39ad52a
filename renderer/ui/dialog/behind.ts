interface OpenDialog {
  readonly popup: HTMLElement
  readonly layer: number
}

let dialogs: readonly OpenDialog[] = []
let behind: readonly Element[] = []

/** Toasts are for whoever is in a dialog, too. */
const speaks = (element: Element): boolean =>
  [...element.children].some((child) => child.hasAttribute('aria-live'))

/** What stands beside a dialog, up to the whole page. What floats above it is a part of it. */
function besides(popup: HTMLElement): readonly Element[] {
  const found: Element[] = []
  let inside: Element | null = popup.closest('[data-base-ui-portal]')
  while (inside && inside !== document.body) {
    for (const element of inside.parentElement?.children ?? []) {
      const isReachable = element.childElementCount > 0 && !element.hasAttribute('inert')
      if (element !== inside && isReachable && !speaks(element)) found.push(element)
    }
    inside = inside.parentElement
  }
  return found
}

function keep(next: readonly OpenDialog[]): void {
  dialogs = next
  for (const element of behind) element.removeAttribute('inert')
  const top = dialogs.toSorted((one, other) => one.layer - other.layer).at(-1)
  behind = top ? besides(top.popup) : []
  for (const element of behind) element.setAttribute('inert', '')
}

/** Only the highest of the open dialogs can be reached. Answers how to take this one away again. */
export function putInFront(popup: HTMLElement, layer: number): () => void {
  const dialog = { popup, layer }
  keep([...dialogs, dialog])
  return () => keep(dialogs.filter((one) => one !== dialog))
}
