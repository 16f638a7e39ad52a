/*
 * Turns a cell's colour, alignment and wrapping into a shared CSS class, adding a rule to its own
 * style sheet when a new combination turns up.
 */
import type { Cell } from './grid'

const ALIGNED: Readonly<Record<string, string>> = {
  left: 'left',
  center: 'center',
  centerContinuous: 'center',
  right: 'right',
  justify: 'left',
  distributed: 'center',
}

/** One class for each look that cells have, so that a sheet does not repeat it a million times. */
export class CellLooks {
  readonly #names = new Map<string, string>()
  readonly #rules = document.head.appendChild(document.createElement('style')).sheet

  classOf({ kind, colour, style }: Cell): string {
    const align = ALIGNED[style?.align ?? '']
    // The number format's colour stands last, so it wins over a font colour in the style's css.
    const css = [
      style?.css,
      align && `text-align:${align};`,
      style?.wraps && 'white-space:pre-wrap;overflow-wrap:anywhere;',
      colour && `color:${colour};`,
    ]
      .filter(Boolean)
      .join('')
    if (!css) return kind
    const known = this.#names.get(css)
    if (known) return `${kind} ${known}`
    // The size before the insert is the number, so names run c0, c1 and on.
    const name = `c${this.#names.size}`
    this.#names.set(css, name)
    this.#rules?.insertRule(`td.${name}{${css}}`)
    return `${kind} ${name}`
  }
}
