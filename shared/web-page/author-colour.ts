const COLOURS = ['#D99A1C', '#1A8596', '#5F8AD9', '#C46FB0', '#5FB87A', '#D97A5F', '#8F7FD9']

/** Whoever comments keeps a colour of their own, in a page and beside it. */
export function authorColour(email: string): string {
  let hash = 0
  for (let at = 0; at < email.length; at += 1) hash = (hash * 31 + email.charCodeAt(at)) >>> 0
  return COLOURS[hash % COLOURS.length] ?? ''
}
