const COLOURS = ['#D99A1C', '#1A8596', '#5F8AD9', '#C46FB0', '#5FB87A', '#D97A5F', '#8F7FD9']

/** Each keeps a colour of their own, the same as in the app's list. */
export function colourOf(email: string): string {
  let hash = 0
  for (let at = 0; at < email.length; at += 1) hash = (hash * 31 + email.charCodeAt(at)) >>> 0
  return COLOURS[hash % COLOURS.length] ?? ''
}

export const initialOf = (email: string): string =>
  (/[a-z\d]/i.exec(email)?.[0] ?? '?').toUpperCase()
