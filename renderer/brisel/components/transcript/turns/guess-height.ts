import type { CSSProperties } from 'react'

const LINE = 22
const CHARACTERS_A_LINE = 88

/**
 * Tells the browser how high a turn will be, more or less, until it has been on the screen: the scroll
 * bar stays steady.
 */
export function guessedHeight(text: string, rest: number, highest = Infinity): CSSProperties {
  const lines = text.length / CHARACTERS_A_LINE + (text.split('\n').length - 1) * 0.7 + 1
  const height = Math.round(rest + Math.min(lines * LINE, highest))
  return { containIntrinsicBlockSize: `auto ${height}px` }
}
