import { decodeWestern } from './plain-text'

/** How each letter was written that has no code of its own, by the system's number for it. */
const ENCODINGS: ReadonlyMap<number, string> = new Map([
  [932, 'shift_jis'],
  [936, 'gbk'],
  [949, 'euc-kr'],
  [950, 'big5'],
  ...[874, 1250, 1251, 1253, 1254, 1255, 1256, 1257, 1258].map((page): [number, string] => [
    page,
    `windows-${page}`,
  ]),
])

/** Fonts tell the same in numbers of their own. */
const PAGE_OF_FONT: ReadonlyMap<number, number> = new Map([
  [128, 932],
  [129, 949],
  [134, 936],
  [136, 950],
  [161, 1253],
  [162, 1254],
  [163, 1258],
  [177, 1255],
  [178, 1256],
  [186, 1257],
  [204, 1251],
  [222, 874],
  [238, 1250],
])

const SIGNS: Readonly<Record<string, string>> = {
  par: '\n',
  line: '\n',
  sect: '\n',
  page: '\n',
  row: '\n',
  cell: '\t',
  tab: '\t',
  emdash: '—',
  endash: '–',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  bullet: '•',
  emspace: ' ',
  enspace: ' ',
  '~': '\u00A0',
  _: '\u2011',
  '\\': '\\',
  '{': '{',
  '}': '}',
}

/** What tells how a text looks, or where it comes from. */
const UNREAD =
  /^(?:\*|fonttbl|colortbl|stylesheet|info|pict|fldinst|list(?:table|overridetable)|rsidtbl|xmlnstbl|themedata|object|nonesttables)$/
const EDGES: Readonly<Record<string, string>> = {
  header: 'Header',
  headerf: 'Header',
  headerr: 'Header',
  headerl: 'Header',
  footer: 'Footer',
  footerf: 'Footer',
  footerr: 'Footer',
  footerl: 'Footer',
  footnote: 'Footnote',
  annotation: 'Comment',
}

const TOKEN = /\\([a-z]+)(-?\d+)? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)/gi

interface Group {
  readonly isUnread: boolean
  /** Collects the words of a header or a note, which stand within the text. */
  readonly words: string[]
  readonly label: string
  page: number
  /** How many signs stand behind a letter's code, for programs that don't know the code. */
  fallback: number
}

interface RtfText {
  readonly text: string
  /** What stands around it, such as headers and notes. */
  readonly edges: readonly { readonly label: string; readonly text: string }[]
}

export const isRtf = (bytes: Uint8Array): boolean =>
  String.fromCharCode(...bytes.subarray(0, 5)) === String.raw`{\rtf`

/** The words of a letter in the format that all word processors share. */
export function rtfText(bytes: Uint8Array): RtfText {
  const text: string[] = []
  const edges: { label: string; text: string }[] = []
  const fonts = new Map<number, number>()
  const groups: Group[] = []
  let own: Group = { isUnread: false, words: text, label: '', page: 1252, fallback: 1 }
  let letters: number[] = []
  let font = 0
  let left = 0

  const endLetters = () => {
    if (letters.length === 0) return
    const written = Uint8Array.from(letters)
    const encoding = ENCODINGS.get(own.page)
    letters = []
    if (own.isUnread) return
    own.words.push(encoding ? new TextDecoder(encoding).decode(written) : decodeWestern(written))
  }
  const write = (words: string) => {
    const shown = words.slice(left)
    left = Math.max(0, left - words.length)
    if (!own.isUnread) own.words.push(shown)
  }
  const follow = (word: string, value: number) => {
    if (word === 'ansicpg') own.page = value
    else if (word === 'f') {
      font = value
      own.page = fonts.get(value) ?? own.page
    } else if (word === 'fcharset') fonts.set(font, PAGE_OF_FONT.get(value) ?? 1252)
    else if (word === 'uc') own.fallback = value
    else if (word === 'u') {
      left = 0
      write(String.fromCharCode(value < 0 ? value + 0x10000 : value))
      left = own.fallback
    } else if (UNREAD.test(word)) own = { ...own, isUnread: true }
    else if (EDGES[word]) own = { ...own, words: [], label: EDGES[word] }
    else if (SIGNS[word]) {
      left = 0
      write(SIGNS[word])
    }
  }

  const codes = new TextDecoder('latin1').decode(bytes)
  for (const [, word, value = '', letter, sign, brace, words] of codes.matchAll(TOKEN)) {
    if (letter !== undefined) {
      if (left > 0) left -= 1
      else letters.push(Number.parseInt(letter, 16))
      continue
    }
    endLetters()
    if (words !== undefined) write(words)
    else if (brace === '{') {
      groups.push(own)
      own = { ...own, label: '' }
    } else if (brace === '}') {
      if (own.label !== '') edges.push({ label: own.label, text: own.words.join('') })
      own = groups.pop() ?? own
      left = 0
    } else follow(word ?? sign ?? '', Number(value))
  }
  endLetters()
  return { text: text.join('').trim(), edges }
}
