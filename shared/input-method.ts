/** The code of every key that an input method takes for itself. */
const TAKEN_BY_INPUT_METHOD = 229

interface Press {
  readonly isComposing: boolean
  readonly keyCode: number
}

/**
 * Whether a key belongs to text that is still being composed, as when writing Japanese. For the Enter that
 * accepts a word, WebKit tells it by the code alone.
 */
export const isOfInputMethod = ({ isComposing, keyCode }: Press): boolean =>
  isComposing || keyCode === TAKEN_BY_INPUT_METHOD
