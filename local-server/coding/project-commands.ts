import { randomUUID } from 'node:crypto'
import type { ProjectCommand, Session } from '../workbench/records'
import type { Task } from '../workbench/store/task-store'
import { withVariables } from './task-environment'
import { runCommand } from '../workbench/tools/command'

/** Installing a project's packages takes its time. */
const PATIENCE_MS = 900_000

/** Runs the commands that a project has for one phase, each in its folder, and shows them in the task. */
export async function runPhase(
  task: Task,
  phase: string,
  variables: Readonly<Record<string, string>>,
  signal: AbortSignal,
) {
  const session = task.session()
  const results = []
  for (const command of session.project_commands.filter((one) => one.phase === phase)) {
    if (signal.aborted) break
    const line = command.argv.join(' ')
    const about = { type: 'command', title: line, item_id: randomUUID() } as const
    task.tell({ ...about, phase: 'started', data: { command: line } })
    const options = { cwd: folderFor(session, command), signal, variables, patienceMs: PATIENCE_MS }
    const { code, output } = await runCommand(withVariables(command.argv, variables), options)
    const data = { command: line, aggregatedOutput: output, exitCode: code }
    task.tell({ ...about, phase: 'completed', data })
    const { id, label, resource_id } = command
    results.push({ command_id: id, label, resource_id, return_code: code, output })
  }
  return results
}

/** Where a command runs: in the folder of its resource. */
export const folderFor = (
  { workspaces, workspace_path: all }: Session,
  { resource_id: id }: ProjectCommand,
) => workspaces.find((folder) => folder.folder_id === id)?.workspace_path ?? all
