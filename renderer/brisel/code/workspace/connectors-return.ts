/** The way back for who went to the connectors in the middle of something else. */
import { createStore } from '../../../lib/store'
import { showCodeRoute, showCodeTask, startCodeTask } from './steps'

interface ConnectorsReturn {
  /** New accounts are added to this project. */
  readonly projectId: string | null
  /** The open task. Null leads back to the one that is being put together. */
  readonly taskId: string | null
}

export const connectorsReturn = createStore<ConnectorsReturn | null>(null)

export function visitConnectors(from: ConnectorsReturn): void {
  showCodeRoute('connectors')
  connectorsReturn.set(from)
}

/** @planned for the connectors' way back */
export function leaveConnectors(): void {
  const taskId = connectorsReturn.get()?.taskId ?? null
  if (taskId === null) startCodeTask()
  else showCodeTask(taskId)
}
