/** Code blocks and skill mentions in a text that is being written. */

/** A line of backticks that opens or closes a block of code. */
export interface CodeFence {
  /** Where its line starts. */
  readonly char: number
  readonly end: number
  /** How many backticks. */
  readonly len: number
  readonly isOpening: boolean
  readonly lang: string
  readonly pairedWith: CodeFence | null
}

export interface CodeFences {
  readonly fences: readonly CodeFence[]
  /** The one that is still open at the end. */
  readonly unmatched: CodeFence | null
}

type Draft<T> = { -readonly [Key in keyof T]: T[Key] }

const NO_FENCES: CodeFences = { fences: [], unmatched: null }

/** Blocks do not nest: inside one, only a line that can close it counts. */
export function findCodeFences(text: string): CodeFences {
  if (!text.includes('```')) return NO_FENCES
  const fences: CodeFence[] = []
  let open: Draft<CodeFence> | null = null
  let char = 0
  for (const line of text.split('\n')) {
    const end = char + line.length
    const len = /^`{3,}/.exec(line)?.[0].length ?? 0
    const rest = line.slice(len).trim()
    if (len > 0 && !open) {
      open = { char, end, len, isOpening: true, lang: rest, pairedWith: null }
      fences.push(open)
    } else if (open && len >= open.len && rest === '') {
      const close: CodeFence = { char, end, len, isOpening: false, lang: '', pairedWith: open }
      open.pairedWith = close
      fences.push(close)
      open = null
    }
    char = end + 1
  }
  return { fences, unmatched: open }
}

/** A line that begins a block for whoever writes: backticks and a plain language name. */
export function parseFenceOpenLine(line: string): { len: number; lang: string } | null {
  const [, ticks, lang] = /^(`{3,})([\w+-]*)\s*$/.exec(line) ?? []
  return ticks === undefined || lang === undefined ? null : { len: ticks.length, lang }
}

export const fencesBalancedBefore = (text: string, position: number): boolean =>
  findCodeFences(text.slice(0, position)).unmatched === null

export interface FenceAtCaret {
  readonly open: CodeFence
  readonly close: CodeFence
  readonly contentStart: number
  readonly contentEnd: number
}

const contentOf = (open: CodeFence, close: CodeFence): FenceAtCaret => {
  const contentStart = open.end + 1
  return { open, close, contentStart, contentEnd: Math.max(close.char - 1, contentStart) }
}

/** The closed block that the caret writes in. */
export function fenceAtCaret(fences: readonly CodeFence[], caret: number): FenceAtCaret | null {
  for (const open of fences) {
    if (!open.isOpening || !open.pairedWith) continue
    const block = contentOf(open, open.pairedWith)
    if (caret >= block.contentStart && caret <= block.contentEnd) return block
  }
  return null
}

export interface ComposerSegment {
  readonly kind: 'fence-marker' | 'fence-body' | 'inline-code' | 'slash-mention' | 'plain'
  readonly text: string
}

/** Cuts a text into what is drawn differently. Joined, the segments are the text. */
export function splitComposerSegments(
  text: string,
  mentionNames: ReadonlySet<string>,
): readonly ComposerSegment[] {
  const segments: ComposerSegment[] = []
  const add = (kind: ComposerSegment['kind'], from: number, to: number) => {
    if (to > from) segments.push({ kind, text: text.slice(from, to) })
  }
  let at = 0
  for (const open of findCodeFences(text).fences) {
    if (!open.isOpening) continue
    pushInlineSegments(segments, text.slice(at, open.char), mentionNames)
    add('fence-marker', open.char, open.end)
    at = open.end
    const close = open.pairedWith
    if (!close) continue
    add('fence-body', open.end, close.char)
    add('fence-marker', close.char, close.end)
    at = close.end
  }
  pushInlineSegments(segments, text.slice(at), mentionNames)
  return segments
}

function pushInlineSegments(
  segments: ComposerSegment[],
  text: string,
  mentionNames: ReadonlySet<string>,
): void {
  let at = 0
  for (const match of text.matchAll(/`[^`\n]+`/g)) {
    pushSlashMentionSegments(segments, text.slice(at, match.index), mentionNames)
    segments.push({ kind: 'inline-code', text: match[0] })
    at = match.index + match[0].length
  }
  pushSlashMentionSegments(segments, text.slice(at), mentionNames)
}

/** A mention is a slash and the name of a skill, at the start or after white space. */
const MENTION = /(?<!\S)\/([\p{L}\p{M}\p{N}_-]+)/gu

export function pushSlashMentionSegments(
  segments: ComposerSegment[],
  text: string,
  mentionNames: ReadonlySet<string>,
): void {
  let at = 0
  for (const match of mentionNames.size > 0 ? text.matchAll(MENTION) : []) {
    if (!mentionNames.has(match[1] ?? '')) continue
    if (match.index > at) segments.push({ kind: 'plain', text: text.slice(at, match.index) })
    segments.push({ kind: 'slash-mention', text: match[0] })
    at = match.index + match[0].length
  }
  if (at < text.length) segments.push({ kind: 'plain', text: text.slice(at) })
}

/** The segments of each line, without the line breaks. */
export function segmentLines(
  segments: readonly ComposerSegment[],
): readonly (readonly ComposerSegment[])[] {
  const lines: ComposerSegment[][] = [[]]
  for (const { kind, text } of segments) {
    for (const [index, part] of text.split('\n').entries()) {
      if (index > 0) lines.push([])
      if (part !== '') lines.at(-1)?.push({ kind, text: part })
    }
  }
  return lines
}
