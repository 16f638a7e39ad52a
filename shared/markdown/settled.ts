const FENCE = /^ {0,3}(`{3,}|~{3,})/
const DEFINITION = /^ {0,3}\[(\^?[^[\]]{1,200})\]:[ \t]*(\S.*)$/
const ADDRESS =
  /^<?((?:https?:|mailto:|data:|\/|\.|#)\S*?|[^\s<>]+\.[a-z\d]{2,5})>?(?:\s+["'(].*)?$/i
/** A link or a mark whose end stands elsewhere. */
const MARK = /\[([^[\]]+)\](?:\[([^[\]]*)\])?(?![[(:])/g
const ONLY_TAGS = /^\s*(?:<[^<>]+>\s*)+$/

interface Line {
  readonly text: string
  readonly isCode: boolean
}

export function linesOf(markdown: string): readonly Line[] {
  let fence = ''
  return markdown.split('\n').map((text) => {
    const [, marks = ''] = FENCE.exec(text) ?? []
    const isCode = fence !== '' || marks !== ''
    if (fence === '') fence = marks
    else if (marks.startsWith(fence)) fence = ''
    return { text, isCode }
  })
}

/** Changes all of a text but its code. */
export function outsideCode(markdown: string, change: (text: string) => string): string {
  const parts: { readonly isCode: boolean; text: string }[] = []
  for (const { text, isCode } of linesOf(markdown)) {
    const last = parts.at(-1)
    if (last?.isCode === isCode) last.text += `\n${text}`
    else parts.push({ isCode, text })
  }
  return parts.map(({ isCode, text }) => (isCode ? text : change(text))).join('\n')
}

const definitionIn = ({ text, isCode }: Line) => {
  const [, name = '', end = ''] = (!isCode && DEFINITION.exec(text)) || []
  return { name: name.trim().toLowerCase(), end }
}

/**
 * A text whose links have their address with them, and whose notes are told by numbers: neither docs nor
 * letters know definitions that stand elsewhere, and would lose their words.
 */
export function settledMarkdown(markdown: string): string {
  const lines = linesOf(markdown)
  const ends = new Map(
    lines.map(definitionIn).flatMap(({ name, end }) => {
      const address = name.startsWith('^') ? end : ADDRESS.exec(end)?.[1]
      return address ? [[name, address] as const] : []
    }),
  )
  const notes: string[] = []
  const inPlace = (line: string): string =>
    line.replaceAll(MARK, (whole: string, text: string, given = '') => {
      const name = (given || text).trim().toLowerCase()
      const end = ends.get(name)
      if (end === undefined) return whole
      if (!name.startsWith('^')) return `[${text}](${end})`
      if (!notes.includes(name)) notes.push(name)
      return `[${notes.indexOf(name) + 1}]`
    })
  let isInNote = false
  return lines
    .flatMap((line): readonly string[] => {
      const { text, isCode } = line
      const { name, end } = definitionIn(line)
      if (name.startsWith('^')) {
        isInNote = true
        return ['', `${inPlace(`[${name}]`)} ${inPlace(end)}`]
      }
      if (ends.has(name)) return []
      // It only looks like a definition: "[Name]: Max".
      if (name !== '') return [text.replace('[', String.raw`\[`)]
      // What goes on below a note is indented, and would be taken for code.
      isInNote &&= text.trim() === '' || /^(?: {2,}|\t)/.test(text)
      if (isCode) return [text]
      return [
        inPlace(isInNote ? text.trimStart() : ONLY_TAGS.test(text) ? withPictures(text) : text),
      ]
    })
    .join('\n')
}

/** A logo often has a width, which only a tag can tell. */
const withPictures = (tags: string): string =>
  tags.replaceAll(/<img\b[^<>]*>/gi, (tag) => {
    const valueOf = (name: string) =>
      new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)`, 'i').exec(tag)?.[1] ?? ''
    return `![${valueOf('alt')}](${valueOf('src')})`
  })
