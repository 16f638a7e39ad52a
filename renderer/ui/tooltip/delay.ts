const LENGTH_OF_TIME = /^(\d+(?:\.\d+)?|\.\d+)(ms|s)?$/

let known: number | undefined

/** How long the pointer rests before a tooltip opens, as the stylesheet says, in milliseconds. */
export function readTooltipDelay(): number {
  if (known !== undefined) return known
  if (typeof document === 'undefined') return 0
  const written = getComputedStyle(document.documentElement).getPropertyValue('--tooltip-delay')
  const [, amount, unit] = LENGTH_OF_TIME.exec(written.trim()) ?? []
  // Nothing is remembered while the stylesheet is not there yet.
  if (amount === undefined) return 0
  known = Number(amount) * (unit === 's' ? 1000 : 1)
  return known
}
