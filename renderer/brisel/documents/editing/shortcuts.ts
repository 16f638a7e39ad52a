import type { TextKind } from './turn-into'

const SHORTCUTS: readonly (readonly [RegExp, TextKind])[] = [
  [/^#\s/, { type: 'heading', level: 1 }],
  [/^##\s/, { type: 'heading', level: 2 }],
  [/^###\s/, { type: 'heading', level: 3 }],
  [/^\\?[-*+]\s/, { type: 'bullet' }],
  [/^1[.)]\s/, { type: 'numbered' }],
  [/^\[\s?\]\s/, { type: 'task', done: false }],
  [/^\[x\]\s/i, { type: 'task', done: true }],
  [/^>\s/, { type: 'quote' }],
]

export interface ShortcutMatch {
  readonly kind: TextKind
  /** How many characters of the text as it is read the marker takes. */
  readonly length: number
  /** The source without the marker. */
  readonly text: string
}

/** What a marker at the start of a paragraph makes of it. */
export function matchMarkdownShortcut(plain: string, source: string): ShortcutMatch | null {
  for (const [marker, kind] of SHORTCUTS) {
    const found = marker.exec(plain)
    // A marker can be escaped in the source, where it is text.
    const written = source.replace(/^\\(?=[-*+[])/, '').replace(/^\[(\s?|x)\\?\]/i, '[$1]')
    if (found) return { kind, length: found[0].length, text: written.replace(marker, '') }
  }
  return null
}

type Format = 'bold' | 'italic' | 'code' | 'link' | 'strike'

const FORMATS: Readonly<Record<string, Format>> = { b: 'bold', i: 'italic', e: 'code', k: 'link' }

interface KeyPress {
  readonly key: string
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly shiftKey: boolean
  readonly altKey: boolean
}

export function formatForKey(press: KeyPress): Format | null {
  const key = press.key.toLowerCase()
  if (!press.ctrlKey && !press.metaKey) return null
  if (press.shiftKey) return key === 'x' ? 'strike' : null
  return press.altKey ? null : (FORMATS[key] ?? null)
}
