import type { Turn } from '../turn'
import { coveredBy, isCommandFree } from './leave'
import { ownCommands } from './own-commands'

/** Whether the agent may change a file. Where git keeps what was there, nobody is asked. */
export async function mayEdit(turn: Turn, path: string): Promise<boolean> {
  const { permission_mode: level, writes_allowed: isFree, workspace_path: cwd } = turn.session()
  if (level === 'read_only') return false
  if (isFree || level === 'full_access') return true
  const title = 'Change a file that has no Git history?'
  const wish = { kind: 'file_change', title, detail: path, cwd, allow_session: true } as const
  const decision = await turn.askLeave(wish)
  if (decision === 'approve_session') turn.keep({ writes_allowed: true })
  return decision !== 'deny'
}

export async function mayRun(turn: Turn, command: string): Promise<boolean> {
  const session = turn.session()
  const { workspace_path: cwd } = session
  if (session.permission_mode === 'read_only') return false
  if (isCommandFree(session, command, await ownCommands(cwd))) return true
  const covered = coveredBy(command)
  const decision = await turn.askLeave({
    kind: 'command',
    title: 'Run this command?',
    detail: command,
    cwd,
    risk: 'It runs with your own rights on this computer.',
    allow_session: covered !== null,
  })
  if (decision === 'approve_session' && covered !== null) {
    turn.keep({ allowed_commands: [...turn.session().allowed_commands, covered] })
  }
  return decision !== 'deny'
}
