/*
 * Tells whether a command that the App carries out itself is available for a task, and runs it: a
 * fork goes to the task actions, the rest open a panel. Both functions look panels up in the same
 * table and ask the same `canOpenPanel`, so what is offered and what opens agree. A command that
 * leads nowhere ends as a message in `taskActionError`.
 */
import { sharedTranslator } from '../../../lib/i18n'
import type { AgentCommand } from '../../api/coding/records/computers'
import { taskCan, type CodingSession } from '../../api/coding/records/session'
import { forkCodeTask, taskActionError } from '../data/task-actions'
import { canOpenPanel, openPanel, type PanelName } from './open-panels'

/** Where commands lead that the App itself carries out. */
const PANELS: ReadonlyMap<string | undefined, readonly [panel: PanelName, at?: string]> = new Map([
  ['terminal', ['terminal']],
  ['controls', ['controls']],
  ['skills', ['extensions', 'skills']],
  ['mcp', ['extensions', 'mcp_servers']],
])

export function canRunClientCommand(session: CodingSession, command: AgentCommand): boolean {
  if (command.client_action === 'fork') return taskCan(session, 'fork')
  // An action that the table lacks gives an empty list, so `panel` is undefined and the answer is
  // false.
  const [panel] = PANELS.get(command.client_action) ?? []
  return panel !== undefined && canOpenPanel(session, panel)
}

export function runClientCommand(session: CodingSession, command: AgentCommand): void {
  if (command.client_action === 'fork') return void forkCodeTask(session.id)
  const [panel, at] = PANELS.get(command.client_action) ?? []
  if (panel && canOpenPanel(session, panel)) return openPanel(panel, at)
  const t = sharedTranslator('code')
  taskActionError.set(t('codeView.commandUnavailable', { command: `/${command.name}` }))
}
