/** Commands as people type them, and as they are started: a program with its arguments, never a shell. */
import { sharedTranslator } from '../../../../lib/i18n'

/** What a backslash takes its meaning from. Before anything else it is a part of a path. */
const ESCAPED = { bare: /["'\s]/, double: /["\\]/, single: /$^/ } as const

/** @throws an error fit to show, where a quote is not closed */
export function splitCommandLine(line: string): readonly string[] {
  const text = line.trim()
  const args: string[] = []
  let quote: keyof typeof ESCAPED = 'bare'
  let current: string | null = null
  for (let at = 0; at < text.length; at += 1) {
    const sign = text.charAt(at)
    const next = text.charAt(at + 1)
    if (sign === '\\' && next && ESCAPED[quote].test(next)) {
      current = (current ?? '') + next
      at += 1
    } else if ((sign === '"' && quote !== 'single') || (sign === "'" && quote !== 'double')) {
      const opened = sign === '"' ? 'double' : 'single'
      quote = quote === 'bare' ? opened : 'bare'
      current ??= ''
    } else if (quote === 'bare' && /\s/.test(sign)) {
      if (current !== null) args.push(current)
      current = null
    } else current = (current ?? '') + sign
  }
  if (quote !== 'bare') throw new Error(sharedTranslator('code')('commandLine.unclosedQuote'))
  return current === null ? args : [...args, current]
}

const PLAIN = /^[\w./:@%+=,-]+$/

/** Splitting it gives the same arguments. */
export const joinCommandLine = (args: readonly string[]): string =>
  args
    .map((arg) => (PLAIN.test(arg) ? arg : `"${arg.replaceAll(/["\\]/g, String.raw`\$&`)}"`))
    .join(' ')
