/**
 * The rows of a sheet, read from its text: the browser's own parser takes seconds for what a large
 * sheet holds, and programs write cells in one way.
 */
export interface CellMarkup {
  /** The letters of its address. Empty where it stands beside the one before. */
  readonly letters: string
  readonly type: string
  readonly style: number
  readonly value: string
  readonly formula: string
  /** A text that stands in the cell itself. */
  readonly inline: string
}

export interface RowMarkup {
  readonly number: number
  readonly attributes: string
  readonly cells: readonly CellMarkup[]
}

const ROW = /<(?:\w+:)?row\b([^>]*?)(?:\/>|>([^]*?)<\/(?:\w+:)?row\s*>)/g
const CELL = /<(?:\w+:)?c\b([^>]*?)(?:\/>|>([^]*?)<\/(?:\w+:)?c\s*>)/g
const VALUE = /<(?:\w+:)?v\b[^>]*>([^<]*)/
const FORMULA = /<(?:\w+:)?f\b[^>]*[^/]>([^<]*)|<(?:\w+:)?f>([^<]*)/
const ADDRESS = /\br="([A-Z]+)/
const TYPE = /\bt="(\w+)"/
const STYLE = /\bs="(\d+)"/

const NAMED: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

const decodeEntities = (text: string): string =>
  text.includes('&')
    ? text.replaceAll(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hex, name: string) => {
        const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
        if (name) return NAMED[name] ?? whole
        return code <= 0x10ffff ? String.fromCodePoint(code) : ''
      })
    : text

const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** Comments and unparsed texts are allowed, if unheard of: without them a pattern reads the rest. */
const simplified = (text: string): string =>
  text.includes('<!')
    ? text
        .replaceAll(/<!--[^]*?-->/g, '')
        .replaceAll(/<!\[CDATA\[([^]*?)\]\]>/g, (_whole, content: string) => escaped(content))
    : text

export const attributeOf = (attributes: string, name: string): string =>
  new RegExp(`(?:^|\\s)${name}="([^"]*)"`).exec(attributes)?.[1] ?? ''

const TEXT_ITEM = /<(?:\w+:)?si\b[^>]*?(?:\/>|>([^]*?)<\/(?:\w+:)?si\s*>)/g
const RUN = /<(?:\w+:)?t(?:\s[^>]*)?>([^<]*)/g
/** How a word is read, which stands above it. */
const READING = /<(?:\w+:)?rPh\b[^]*?<\/(?:\w+:)?rPh\s*>/g
const LINE_END = /_x000D_/gi

function readRuns(markup: string): string {
  let text = ''
  const spoken = markup.includes('rPh') ? markup.replaceAll(READING, '') : markup
  for (const [, run = ''] of spoken.matchAll(RUN)) text += run
  return decodeEntities(text).replaceAll(LINE_END, '')
}

/** The texts that cells name by number. */
export const readTexts = (markup: string): readonly string[] =>
  Array.from(simplified(markup).matchAll(TEXT_ITEM), ([, content = '']) => readRuns(content))

function readCell(attributes: string, content: string): CellMarkup {
  const type = TYPE.exec(attributes)?.[1] ?? ''
  const formula = content.includes('f') ? FORMULA.exec(content) : null
  return {
    letters: ADDRESS.exec(attributes)?.[1] ?? '',
    type,
    style: Number(STYLE.exec(attributes)?.[1] ?? 0),
    value: decodeEntities(VALUE.exec(content)?.[1] ?? ''),
    formula: decodeEntities(formula?.[1] ?? formula?.[2] ?? ''),
    inline: type === 'inlineStr' ? readRuns(content) : '',
  }
}

/** @param text the markup of the sheet's rows */
export function* readRows(text: string): Generator<RowMarkup> {
  let number = 0
  for (const [, attributes = '', content = ''] of simplified(text).matchAll(ROW)) {
    number = Number(attributeOf(attributes, 'r') || number + 1)
    const cells: CellMarkup[] = []
    for (const [, own = '', inner = ''] of content.matchAll(CELL)) cells.push(readCell(own, inner))
    yield { number, attributes, cells }
  }
}
