import { taskCan, type CodingSession } from '../../api/coding/records/session'
import type { PanelName } from './open-panels'
import { taskPanels } from './parts'

/** Whether a task has something to show there. */
export function canOpenPanel(session: CodingSession, name: PanelName): boolean {
  const panel = taskPanels[name]
  return panel !== undefined && taskCan(session, panel.needs)
}
