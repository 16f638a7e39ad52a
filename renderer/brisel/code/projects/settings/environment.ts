/** Variables and ports of a project's tasks, as people type them. */
import { sharedTranslator } from '../../../../lib/i18n'

/** @throws an error fit to show, which names the line that is no variable */
export function parseEnvironmentLines(text: string): Readonly<Record<string, string>> {
  const lines = text.split('\n').filter((line) => line.trim() !== '')
  return Object.fromEntries(
    lines.map((line) => {
      const end = line.indexOf('=')
      const name = line.slice(0, Math.max(end, 0)).trim()
      if (!name) throw new Error(invalidLine(line))
      return [name, line.slice(end + 1)]
    }),
  )
}

const invalidLine = (line: string): string =>
  sharedTranslator('code')('projectDefaults.invalidEnvironmentLine', { line })

export const environmentText = (variables: Readonly<Record<string, string>>): string =>
  Object.entries(variables)
    .map(([name, value]) => `${name}=${value}`)
    .join('\n')

export const parsePortNames = (text: string): readonly string[] =>
  text.split(/[\s,]+/).filter(Boolean)
