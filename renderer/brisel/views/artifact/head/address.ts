/** How an address reads in little room: its end says most. */
const LONGEST_TAIL = 48

export interface ShownAddress {
  readonly head: string
  readonly tail: string
}

export function showAddress(address: string): ShownAddress {
  const text = address.replace(/^https?:\/\//i, '').replace(/\/$/, '')
  const slash = text.lastIndexOf('/')
  const cut = slash > 0 && slash < text.length - 1 ? slash + 1 : 0
  return { head: text.slice(0, cut), tail: shortenMiddle(text.slice(cut), LONGEST_TAIL) }
}

/**
 * With 48, the end keeps 29 letters and the start 18; the ellipsis makes up the 48th.
 */
function shortenMiddle(text: string, longest: number): string {
  if (text.length <= longest) return text
  const end = Math.ceil(0.6 * (longest - 1))
  return `${text.slice(0, longest - 1 - end)}…${text.slice(-end)}`
}
