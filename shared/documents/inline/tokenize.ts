import { chainHead, link, readRun, resolveEmphasis, type DelimiterRun } from './emphasis'

export const CHIP_KINDS = ['date', 'status', 'user'] as const
export type ChipKind = (typeof CHIP_KINDS)[number]

type InlineTag = 'strong' | 'em' | 's' | 'a'

/** What a text is made of, in the order in which it is read. */
export type InlinePiece =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'code'; readonly text: string }
  | { readonly kind: 'chip'; readonly chip: ChipKind; readonly value: string }
  | { readonly kind: 'open'; readonly tag: InlineTag; readonly href?: string }
  | { readonly kind: 'close'; readonly tag: InlineTag }

interface Token {
  readonly start: number
  readonly end: number
  /** Asked only at the end, when all emphasis has found its partner. */
  readonly pieces: () => readonly InlinePiece[]
}

interface Bracket {
  readonly at: number
  readonly token: number
  readonly lastRun: DelimiterRun
}

const TOKEN_START = /\\[*`~[\]{}_\\]|`|\[|\]|\{|\*+|_+|~+/g
const CHIP = /\{\{\s*(date|status|user)\s*:([^}]+)\}\}/y
// eslint-disable-next-line no-control-regex
const LINK = /\]\(((?:https?:\/\/|mailto:)[^)\u0000-\u0020\u007F]*)\)/iy

const textPiece = (text: string): readonly InlinePiece[] => [{ kind: 'text', text }]

const runPieces = (run: DelimiterRun): readonly InlinePiece[] => [
  ...run.closing.map((tag) => ({ kind: 'close', tag }) as const),
  ...(run.left > 0 ? textPiece(run.mark.repeat(run.left)) : []),
  ...run.opening.toReversed().map((tag) => ({ kind: 'open', tag }) as const),
]

const matchAt = (pattern: RegExp, text: string, at: number): RegExpExecArray | null => {
  pattern.lastIndex = at
  return pattern.exec(text)
}

class Tokenizer {
  private readonly tokens: Token[] = []
  private readonly head = chainHead()
  private lastRun = this.head
  private brackets: Bracket[] = []

  constructor(private readonly text: string) {}

  read(): readonly InlinePiece[] {
    let at = 0
    for (;;) {
      const found = matchAt(TOKEN_START, this.text, at)
      if (!found) break
      at = this.readToken(found.index, found[0])
    }
    resolveEmphasis(this.head)
    return this.allPieces()
  }

  private add(start: number, end: number, pieces: Token['pieces']): number {
    this.tokens.push({ start, end, pieces })
    return end
  }

  /** Answers where the search for the next token begins. */
  private readToken(at: number, found: string): number {
    const { text } = this
    const first = found.charAt(0)
    if (first === '\\') return this.add(at, at + 2, () => textPiece(found.charAt(1)))
    if (first === '`') {
      const end = text.indexOf('`', at + 1)
      if (end < at + 2) return at + 1
      return this.add(at, end + 1, () => [{ kind: 'code', text: text.slice(at + 1, end) }])
    }
    if (first === '{') return this.readChip(at)
    if (first === '[') {
      this.brackets.push({ at, token: this.tokens.length, lastRun: this.lastRun })
      return at + 1
    }
    if (first === ']') return this.readLinkEnd(at)
    return this.readDelimiters(at, at + found.length)
  }

  private readDelimiters(at: number, end: number): number {
    const run = readRun(this.text, at, end)
    if (!run) return end
    link(this.lastRun, run)
    this.lastRun = run
    return this.add(at, end, () => runPieces(run))
  }

  private readChip(at: number): number {
    const [whole, chip, written = ''] = matchAt(CHIP, this.text, at) ?? []
    if (whole === undefined) return at + 1
    const value = written.trim() || written.slice(-1)
    return this.add(at, at + whole.length, () => [{ kind: 'chip', chip: chip as ChipKind, value }])
  }

  private readLinkEnd(at: number): number {
    const bracket = this.brackets.pop()
    if (!bracket || bracket.at + 1 === at) return at + 1
    const [whole, target = ''] = matchAt(LINK, this.text, at) ?? []
    if (whole === undefined) return at + 1
    const href = target.replaceAll(/\\([*`~[\]{}_\\])/g, '$1')
    resolveEmphasis(bracket.lastRun)
    this.lastRun = bracket.lastRun
    this.brackets = []
    this.tokens.splice(bracket.token, 0, {
      start: bracket.at,
      end: bracket.at + 1,
      pieces: () => [{ kind: 'open', tag: 'a', href }],
    })
    return this.add(at, at + whole.length, () => [{ kind: 'close', tag: 'a' }])
  }

  private allPieces(): readonly InlinePiece[] {
    const pieces: InlinePiece[] = []
    let at = 0
    for (const token of this.tokens) {
      if (token.start > at) pieces.push(...textPiece(this.text.slice(at, token.start)))
      pieces.push(...token.pieces())
      at = token.end
    }
    if (at < this.text.length) pieces.push(...textPiece(this.text.slice(at)))
    return pieces
  }
}

/** Whether a text may hold any. Most don't, and are as they are written. */
export const hasInlineMarkup = (source: string): boolean => /[\\`[\]{*_~\0]/.test(source)

/** Reads the markup of a text: emphasis, code, links and chips. All else is text. */
export function tokenizeInline(source: string): readonly InlinePiece[] {
  const text = source.replaceAll('\0', '')
  if (text === '') return []
  return hasInlineMarkup(text) ? new Tokenizer(text).read() : textPiece(text)
}
