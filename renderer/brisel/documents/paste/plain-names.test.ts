/*
 * Checks that names and paths in plain text get escapes where markdown would eat their signs, and
 * that code, markup and escaped text pass unchanged.
 */
import { expect, test } from 'vitest'
import { withPlainNames } from './plain-names'

// String.raw keeps each backslash as typed, so the expected column is the exact result.
test.each([
  ['src/__init__.py, __main__(x)', String.raw`src/\_\_init\_\_.py, \_\_main\_\_(x)`],
  [String.raw`C:\Users\me\.ssh and \$20`, String.raw`C:\\Users\\me\\.ssh and \$20`],
  [String.raw`C:\My Files\_old\*.txt`, String.raw`C:\\My Files\\\_old\\\*.txt`],
  [String.raw`\\server\__pycache__`, String.raw`\\\\server\\\_\_pycache\_\_`],
])('%s keeps its signs', (text, markdown) => {
  expect(withPlainNames(text)).toBe(markdown)
})

test.each([
  String.raw`It costs \$20, _so_ **buy** it. __Now__.`,
  String.raw`Escaped before: C:\\Users\\me, \_\_init\_\_.py`,
  'Run `__init__.py`\n\n```\n__init__.py\n```',
  'A listing:\n\n    __init__.py\n',
])('an answer or code stays as it is: %s', (text) => {
  // Escaping twice would show the backslashes, hence the case that is escaped before.
  expect(withPlainNames(text)).toBe(text)
})
