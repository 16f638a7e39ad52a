type Environment = Readonly<Record<string, string | undefined>>

/** What configures the app and its server. */
const APP_PREFIXES = ['BRISEL_', 'VERDILE_']
/** What configures the coding tool, or tells it that it runs inside of itself. */
const CLAUDE_CODE_PREFIXES = ['CLAUDE_CODE_', 'ANTHROPIC_']
const CLAUDE_CODE_NAMES = ['CLAUDECODE']

/** The app's own environment, as programs may have it that work on a person's code. */
export function sanitizedParentEnv(
  parent: Environment = process.env,
  { forClaudeCode = false } = {},
): Record<string, string> {
  const prefixes = [...APP_PREFIXES, ...(forClaudeCode ? CLAUDE_CODE_PREFIXES : [])]
  const names = forClaudeCode ? CLAUDE_CODE_NAMES : []
  const isLeftOut = (given: string): boolean => {
    const name = process.platform === 'win32' ? given.toUpperCase() : given
    return names.includes(name) || prefixes.some((prefix) => name.startsWith(prefix))
  }
  return Object.fromEntries(
    Object.entries(parent).flatMap(([name, value]) =>
      value === undefined || isLeftOut(name) ? [] : [[name, value]],
    ),
  )
}
