/** Whether the person has typed in this page: then it is not replaced under their hands. */
import { onEvent } from './on-event'

let typed = false

export const hasUserTyped = (): boolean => typed
export const markUserTyped = (): void => {
  typed = true
}

const NOT_TYPING: readonly string[] = ['checkbox', 'radio', 'range', 'color']

/** Gives back how to end it. */
export function watchTyping(): () => void {
  const look = ({ target }: Event) => {
    if (!(target instanceof HTMLInputElement && NOT_TYPING.includes(target.type))) markUserTyped()
  }
  return onEvent(document, 'input', look, { capture: true })
}
