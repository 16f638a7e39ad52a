import hljs from 'highlight.js/lib/core'
import bash from 'highlight.js/lib/languages/bash'
import css from 'highlight.js/lib/languages/css'
import diff from 'highlight.js/lib/languages/diff'
import dockerfile from 'highlight.js/lib/languages/dockerfile'
import go from 'highlight.js/lib/languages/go'
import javascript from 'highlight.js/lib/languages/javascript'
import markdown from 'highlight.js/lib/languages/markdown'
import python from 'highlight.js/lib/languages/python'
import rust from 'highlight.js/lib/languages/rust'
import shell from 'highlight.js/lib/languages/shell'
import sql from 'highlight.js/lib/languages/sql'
import typescript from 'highlight.js/lib/languages/typescript'
import xml from 'highlight.js/lib/languages/xml'
import yaml from 'highlight.js/lib/languages/yaml'
import { escapeHtml } from '../../../../../shared/text/escape-html'
import json from 'highlight.js/lib/languages/json'

const GRAMMARS = {
  bash,
  css,
  diff,
  dockerfile,
  go,
  javascript,
  json,
  markdown,
  python,
  rust,
  shell,
  sql,
  typescript,
  xml,
  yaml,
}
type Grammar = keyof typeof GRAMMARS

for (const [name, grammar] of Object.entries(GRAMMARS)) hljs.registerLanguage(name, grammar)

/** What may stand after a fence, with the grammar that reads it and the name that its block shows. */
export const CODE_FENCE_ALIASES: Readonly<Record<string, readonly [Grammar, string]>> =
  Object.freeze({
    bash: ['bash', 'bash'],
    sh: ['bash', 'bash'],
    shell: ['shell', 'shell'],
    zsh: ['shell', 'shell'],
    css: ['css', 'css'],
    diff: ['diff', 'diff'],
    patch: ['diff', 'diff'],
    dockerfile: ['dockerfile', 'dockerfile'],
    docker: ['dockerfile', 'dockerfile'],
    go: ['go', 'go'],
    golang: ['go', 'go'],
    javascript: ['javascript', 'javascript'],
    js: ['javascript', 'javascript'],
    jsx: ['javascript', 'javascript'],
    json: ['json', 'json'],
    markdown: ['markdown', 'markdown'],
    md: ['markdown', 'markdown'],
    python: ['python', 'python'],
    py: ['python', 'python'],
    rust: ['rust', 'rust'],
    rs: ['rust', 'rust'],
    sql: ['sql', 'sql'],
    typescript: ['typescript', 'typescript'],
    ts: ['typescript', 'typescript'],
    tsx: ['typescript', 'typescript'],
    xml: ['xml', 'xml'],
    html: ['xml', 'html'],
    yaml: ['yaml', 'yaml'],
    yml: ['yaml', 'yaml'],
  })

export const PLAIN = 'plaintext'

const aliasOf = (name: string): readonly [Grammar, string] | undefined => {
  const known = name.toLowerCase()
  return Object.hasOwn(CODE_FENCE_ALIASES, known) ? CODE_FENCE_ALIASES[known] : undefined
}

export const isKnownLanguage = (name: string): boolean => aliasOf(name) !== undefined

/** The name that a block shows for its fence; `PLAIN` for none. */
export const codeLanguage = (name: string): string => aliasOf(name)?.[1] ?? PLAIN

export interface ColouredCode {
  /** Markup with every character of the code escaped. */
  readonly html: string
  /** Whether it ended outside every string, comment or tag: what follows can be coloured alone. */
  readonly isWhole: boolean
}

export function colourCode(name: string, code: string): ColouredCode {
  const grammar = aliasOf(name)?.[0]
  if (!grammar) return { html: escapeHtml(code), isWhole: true }
  const { value, _top: top } = hljs.highlight(code, { language: grammar, ignoreIllegals: true })
  return { html: value, isWhole: !(top && 'parent' in top && top.parent) }
}

export interface HighlightResult {
  /** `PLAIN` where the code has no language. */
  readonly language: string
  readonly html: string
}

/** Colours a whole text at once. A long one takes long: `CodeBlock` does it bit by bit. */
export const highlightCode = (name: string, code: string): HighlightResult => ({
  language: codeLanguage(name),
  html: colourCode(name, code).html,
})
