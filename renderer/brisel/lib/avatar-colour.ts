/** The colours of people's badges. Each stays with its person. */
const PALETTE = [
  '#D99A1C',
  '#5F8AD9',
  '#C46FB0',
  '#5FB87A',
  '#D97A5F',
  '#8F7FD9',
  '#C9563F',
] as const

export function avatarColor(name: string | null | undefined): string {
  let hash = 0
  for (let at = 0; at < (name ?? '').length; at += 1) {
    hash = (Math.imul(hash, 31) + (name ?? '').charCodeAt(at)) >>> 0
  }
  return PALETTE[hash % PALETTE.length] ?? PALETTE[0]
}

/** Mixed with the page's own colours, so that it fits every look. */
export function avatarStyle(name: string | null | undefined) {
  const colour = avatarColor(name)
  return {
    background: `color-mix(in srgb, ${colour} 20%, var(--surface))`,
    color: `color-mix(in srgb, ${colour} 60%, var(--ink))`,
  }
}
