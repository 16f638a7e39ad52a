/** What stands in code keeps its signs already. */
const CODE =
  /(^[ \t]*(`{3,}(?!`)|~{3,}(?!~))[^\n]*\n[^]*?(?:\n[ \t]*\2[^\n]*|$(?![^]))|(?<!`)`+[^`\n]+`+|(?<=\n[ \t]*\n)(?:(?: {4}|\t)[^\n]*(?:\n|$))+)/gm
const NAME = String.raw`(?<!\w)_+[a-z\d](?:\w*[a-z\d])?_+(?=\(|\.[a-z])`
/** A folder's name can have blanks in it. One that is escaped already begins with more backslashes. */
const PATH = String.raw`(?<![\w\\:])(?:[a-z]:\\(?!\\)|\\\\(?=[\w.]))\S*(?:(?:[^\S\n][\w().-]+){1,2}\\\S*)*`
const NAMES = new RegExp(`${PATH}|${NAME}`, 'gi')
const SIGNS = /^_\w+|\\(?:_\w*|[*~[\]<&#])?/g

const escaped = (signs: string): string => signs.replaceAll(/[^a-z\d]/gi, String.raw`\$&`)

/**
 * A text that was copied without its looks is read as markdown, as an answer is. Names such as __init__.py and
 * C:\Users\me\.ssh would lose their signs there.
 */
export const withPlainNames = (text: string): string =>
  text
    .split(CODE)
    // Between the parts stand the code, and the marks around it.
    .map((part, at) => {
      if (at % 3 === 2) return ''
      return at % 3 === 1 ? part : part.replaceAll(NAMES, (name) => name.replaceAll(SIGNS, escaped))
    })
    .join('')
