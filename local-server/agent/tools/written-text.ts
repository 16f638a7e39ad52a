import { extname } from 'node:path'
import { withoutAround } from '../../reading/document-text'

const IN_CODE = /^\s*(`{3,}|~{3,})([\w-]*)[^\S\n]*\n([^]*?)\n\1\s*$/
/** A text of these kinds can itself be nothing but a piece of code. */
const MARKDOWN = /^\.(?:md|markdown|docx|pptx)$/i

/** What a model means by the text of a file: many put it into marks for code, as they would in an answer. */
export function textMeant(file: string, written: string): string {
  const text = withoutAround(written)
  const [, marks = '', language = '', inside = ''] = IN_CODE.exec(text) ?? []
  const isMeant = MARKDOWN.test(extname(file)) ? /^(?:md|markdown)$/i.test(language) : true
  // With more of them, these are two pieces of a longer text.
  return marks === '' || !isMeant || inside.includes(`\n${marks}`) ? text : inside
}
