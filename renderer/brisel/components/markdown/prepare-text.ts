/**
 * What is mended in a text before it is parsed: habits of models and of people that markdown would
 * read as something else. None of it touches code.
 */
import { asLine } from '../../../lib/as-line'

/** A message pasted with its indentation would turn into a code block. */
export function dedentUserText(text: string): string {
  const lines = text.split('\n')
  const indents = lines.filter((line) => line.trim() !== '').map((line) => line.search(/[^ \t]/))
  const common = Math.min(...indents)
  if (!Number.isFinite(common) || common <= 0) return text
  return lines.map((line) => (line.trim() === '' ? line : line.slice(common))).join('\n')
}

const FENCE = /^[ \t]*(`{3,}|~{3,})/
const LINE_OF_CODE = /^`([^`]+)`\s*$/
const SHORTEST_RUN = 3

/** Commands listed as one inline code a line become the one block that they are meant to be. */
export function fenceInlineCodeRuns(text: string): string {
  if (!text.includes('`')) return text
  const lines: string[] = []
  let run: { readonly line: string; readonly code: string }[] = []
  const endRun = (): void => {
    const isBlock = run.length >= SHORTEST_RUN
    lines.push(
      ...(isBlock ? ['```', ...run.map(({ code }) => code), '```'] : run.map((r) => r.line)),
    )
    run = []
  }
  let openFence = ''
  for (const line of text.split(/\r?\n/)) {
    const fence = FENCE.exec(line)?.[1] ?? ''
    const code = openFence ? undefined : LINE_OF_CODE.exec(line)?.[1]
    if (code !== undefined) {
      run.push({ line, code })
      continue
    }
    endRun()
    lines.push(line)
    if (!openFence) openFence = fence
    else if (fence.startsWith(openFence) && line.trim() === fence) openFence = ''
  }
  endRun()
  return lines.join('\n')
}

const FORM_FENCE =
  /([^\n])?(```data-vault-form[a-z-]*[^\n]*(?:\n[\s\S]*?)?(?:\n[ \t]*```|$(?![\s\S])))(?=([^\n])?)/gi

/** A form's fence that is glued to a sentence would parse as a part of it. */
export function isolateFormFences(text: string): string {
  if (!text.includes('```data-vault-form')) return text
  return text.replace(
    FORM_FENCE,
    (_, before: string | undefined, fence: string, after?: string) => {
      return `${before === undefined ? '' : `${before}\n\n`}${fence}${after === undefined ? '' : '\n\n'}`
    },
  )
}

/** Code comes first, so that a dollar or a bracket within it is never taken for math. What is still
    open at the end counts to the end: the rest has not arrived yet. A formula ends where the next begins,
    so that a thousand openings are read once; two backslashes before a bracket are a line's end in it. */
const CODE_OR_MATH = new RegExp(
  [
    /^[ \t>*+\-\d.)]*(?<fence>`{3,}|~{3,})[\s\S]*?(?:\n[ \t>]*\k<fence>|$(?![\s\S]))/,
    /(?<![`\\])(?<ticks>`+)(?!`)(?:[^\n]*?[^`\n]\k<ticks>(?!`)|[^\n]*$(?![\s\S]))/,
    /\$\$(?<double>[\s\S]*?)\$\$/,
    /\\\[(?<bracket>(?:(?!(?<!\\)\\\[)[\s\S]){0,4000}?)\\\]/,
    /\\\((?<paren>(?:(?!(?<!\\)\\\()[\s\S]){0,4000}?)\\\)/,
    /(?<![\\$])\$(?<single>(?![\s\d$])[^$\n]*?[^\s$\\])\$(?![\d$])/,
  ]
    .map((part) => part.source)
    .join('|'),
  'gm',
)

type MathGroups = Partial<Record<'double' | 'bracket' | 'paren' | 'single', string>>

/**
 * Writes all math the one way that the parser reads: between double dollars, on lines of their own
 * where a formula stands alone. Amounts of money stay text.
 */
export function normalizeMathDelimiters(text: string): string {
  if (!/\\\(|\\\[|\$/.test(text)) return text
  return text.replace(CODE_OR_MATH, (match: string, ...rest: unknown[]) => {
    const { double, bracket, paren, single } = rest.at(-1) as MathGroups
    const formula = (double ?? bracket ?? paren ?? single)?.trim()
    if (!formula) return match
    const inline = `$$${asLine(formula)}$$`
    if (double === undefined && bracket === undefined) return inline

    const start = Number(rest.at(-3))
    const before = text.slice(text.lastIndexOf('\n', start - 1) + 1, start)
    const after = /^[^\n]*/.exec(text.slice(start + match.length))?.[0] ?? ''
    if (before.trim() !== '' || after.trim() !== '') return inline
    const lines = ['$$', ...formula.split('\n').map((line) => line.trim()), '$$']
    return `\n\n${lines.map((line) => before + line).join('\n')}\n\n`
  })
}
