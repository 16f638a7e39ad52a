/** Whether the person has typed in this page: then it is not replaced under their hands. */
let typed = false

export const hasUserTyped = (): boolean => typed
export const markUserTyped = (): void => {
  typed = true
}

const NOT_TYPING: readonly string[] = ['checkbox', 'radio', 'range', 'color']

document.addEventListener(
  'input',
  ({ target }) => {
    if (!(target instanceof HTMLInputElement && NOT_TYPING.includes(target.type))) markUserTyped()
  },
  { capture: true },
)
