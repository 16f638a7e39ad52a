import type { Session } from '../records'

/** These run another program, which the same words can make a different one each time. */
const WRAPPERS = new Set([
  'sudo',
  'doas',
  'env',
  'xargs',
  'nohup',
  'time',
  'eval',
  'exec',
  'sh',
  'bash',
])

const DOES_MORE = /[;|&$`<>(){}\\\r\n]/

/**
 * What "always allow" covers: the program with its subcommand, such as `npm test`. Nothing where a line
 * can hold a second command.
 */
export function coveredBy(command: string): string | null {
  const line = command.trim()
  if (DOES_MORE.test(line)) return null
  const words = line.split(/\s+/)
  const [program = '', subcommand = '', script = ''] = words
  if (WRAPPERS.has(program) || subcommand.startsWith('-')) return line
  // `npm run` alone would cover every script there is.
  const isRun = subcommand === 'run' || subcommand === 'exec'
  return (isRun ? [program, subcommand, script] : [program, subcommand]).join(' ').trim()
}

/** @param own the project's own commands, word for word */
export function isCommandFree(session: Session, command: string, own: OwnCommands) {
  if (session.permission_mode === 'full_access') return true
  const line = command.trim()
  if (own.tests.includes(line)) return true
  if (session.permission_mode === 'workspace' && own.others.includes(line)) return true
  const covered = coveredBy(line)
  return covered !== null && session.allowed_commands.includes(covered)
}

export interface OwnCommands {
  readonly tests: readonly string[]
  readonly others: readonly string[]
}
