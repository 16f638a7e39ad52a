import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'

/** What input methods send in place of each key that they don't name. */
const UNNAMED = 229

const KEY_FOR: Readonly<Record<string, string>> = {
  insertParagraph: 'Enter',
  deleteContentBackward: 'Backspace',
  deleteContentForward: 'Delete',
}

/**
 * Keyboards of phones often tell only what a key does to the text, and not which one it is. The key is
 * pressed for them then, and whatever hears of keys does its part. Answers how to stop.
 */
export function pressUnnamedKeys(page: HTMLElement): () => void {
  let isNamed = false
  const noteKey = ({ keyCode }: KeyboardEvent) => {
    isNamed = keyCode !== UNNAMED
  }
  const press = (event: InputEvent) => {
    const key = KEY_FOR[event.inputType]
    if (isNamed || !key || !event.cancelable) return
    const pressed = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    const isTaken = event.target?.dispatchEvent(pressed) === false
    isNamed = false
    if (!isTaken) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  return endAll([
    onEvent(page, 'keydown', noteKey, true),
    onEvent(page, 'keyup', () => (isNamed = false), true),
    onEvent(page, 'beforeinput', press, true),
  ])
}
