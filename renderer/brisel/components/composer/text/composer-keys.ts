/** What the keys do while a message is written: they know blocks of code. */
import {
  type CodeFence,
  fenceAtCaret,
  fencesBalancedBefore,
  findCodeFences,
  parseFenceOpenLine,
} from './composer-text'

/**
 * Offsets to insert at count in the text before the key, but the caret of an `insert` counts in
 * the text after the insertion.
 */
export type KeyAction =
  | { readonly kind: 'send' }
  /** Puts `text` where the caret is sent first, then the caret where it belongs. */
  | { readonly kind: 'insert'; readonly at: number; readonly text: string; readonly caret: number }
  | { readonly kind: 'move'; readonly caret: number }
  /** As the field does it by itself. */
  | { readonly kind: 'usual' }

export interface PressedKey {
  readonly key: string
  readonly shiftKey?: boolean
  readonly ctrlKey?: boolean
  readonly metaKey?: boolean
  readonly altKey?: boolean
}

const USUAL: KeyAction = { kind: 'usual' }
const SEND: KeyAction = { kind: 'send' }

/**
 * Only decides and changes nothing: the caller carries the action out. Ctrl and Meta are asked
 * before Shift, so Ctrl+Shift+Enter sends.
 */
export function actionOfKey(pressed: PressedKey, text: string, caret: number): KeyAction {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = pressed
  if (key === 'Enter') {
    if (ctrlKey || metaKey) return SEND
    return shiftKey ? USUAL : enter(text, caret)
  }
  // With a modifier, arrows select or jump, which stays with the field.
  if (shiftKey || ctrlKey || metaKey || altKey) return USUAL
  if (key === 'Escape') return leaveBlock(text, caret)
  if (key === 'ArrowDown') return downOutOfBlock(text, caret)
  if (key === 'ArrowUp') return upIntoBlock(text, caret)
  return USUAL
}

/**
 * The search starts one before the caret, because a break right at the caret ends this line. In
 * "ab\ncd" with the caret at 4 it finds 2 and gives 3; where none is found, -1 + 1 gives 0.
 */
export const lineStart = (text: string, caret: number): number =>
  text.lastIndexOf('\n', caret - 1) + 1

export function lineEnd(text: string, caret: number): number {
  const end = text.indexOf('\n', caret)
  return end === -1 ? text.length : end
}

function enter(text: string, caret: number): KeyAction {
  const { fences } = findCodeFences(text)
  if (fenceAtCaret(fences, caret)) return USUAL
  const start = lineStart(text, caret)
  const end = lineEnd(text, caret)
  const fence = fences.find(({ char }) => char === start)
  // On the closing line, the break goes in before the backticks and pushes them down. The caret
  // keeps the offset `start`, now an empty last line inside the block.
  if (fence && !fence.isOpening) return { kind: 'insert', at: start, text: '\n', caret: start }
  // The block has its end already: one more would cut it in two.
  if (fence?.pairedWith) return { kind: 'insert', at: end, text: '\n', caret: end + 1 }
  // Stricter than `findCodeFences`: "``` python" has a space before the name and is sent.
  // Backticks inside a longer block that is still open begin nothing either.
  const opening = parseFenceOpenLine(text.slice(start, end))
  if (!opening || !fencesBalancedBefore(text, start)) return SEND
  // Closes with as many backticks as were typed, since fewer would not end the block. "```python"
  // ends at 9, so the caret goes to 10, the empty line between.
  return { kind: 'insert', at: end, text: `\n\n${'`'.repeat(opening.len)}`, caret: end + 1 }
}

/** To the line below a block, which is made where there is none. */
const below = (text: string, close: CodeFence): KeyAction =>
  close.end === text.length
    ? { kind: 'insert', at: text.length, text: '\n', caret: text.length + 1 }
    : { kind: 'move', caret: close.end + 1 }

function leaveBlock(text: string, caret: number): KeyAction {
  const block = fenceAtCaret(findCodeFences(text).fences, caret)
  return block ? below(text, block.close) : USUAL
}

function downOutOfBlock(text: string, caret: number): KeyAction {
  const block = fenceAtCaret(findCodeFences(text).fences, caret)
  // A line that ends before the content does has another line of the block below it, and the arrow
  // moves there as usual.
  if (!block || lineEnd(text, caret) < block.contentEnd) return USUAL
  // When the closing line is the last, one past its end would lie outside the text, so the caret
  // stops at the text's end.
  return { kind: 'move', caret: Math.min(block.close.end + 1, text.length) }
}

function upIntoBlock(text: string, caret: number): KeyAction {
  // The end of the line above, or -1 on the first line, which no fence matches.
  const previousEnd = lineStart(text, caret) - 1
  const close = findCodeFences(text).fences.find(
    ({ end, isOpening }) => !isOpening && end === previousEnd,
  )
  // One past the opening line is where the content starts, so this lookup finds the block again
  // and with it `contentEnd`. In "```\nab\n```\nc" with the caret at 11, the closing line ends at
  // 10 and the caret goes to 6, behind "ab".
  const block = close?.pairedWith && fenceAtCaret([close.pairedWith], close.pairedWith.end + 1)
  return block ? { kind: 'move', caret: block.contentEnd } : USUAL
}
