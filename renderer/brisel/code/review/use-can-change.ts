import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { useCodeTaskActions } from '../data/task-actions'
import { useLiveSession } from '../session/live/use-code-session-live'
import { useIsCommitting } from './requests'

/** Something is being done to the task, or what came of that is being read. */
export function useIsOccupied(taskId: string): boolean {
  const { isBusy } = useCodeTaskActions()
  const isCommitting = useIsCommitting(taskId)
  return isBusy || isCommitting
}

/** Not while the agent is at work on the same files, nor while something else is being done to the task. */
export function useCanChange(taskId: string): boolean {
  const isOccupied = useIsOccupied(taskId)
  const { session } = useLiveSession(taskId)
  return !isOccupied && session !== null && !isCodeTaskActive(session.status)
}
