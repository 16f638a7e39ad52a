import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { useCodeTaskActions } from '../data/task-actions'
import { useLiveSession } from '../session/live/use-code-session-live'
import { useIsCommitting } from './requests'

/** Not while the agent is at work on the same files, nor while something else is being done to the task. */
export function useCanChange(taskId: string): boolean {
  const { isBusy } = useCodeTaskActions()
  const { session } = useLiveSession(taskId)
  const isCommitting = useIsCommitting(taskId)
  return !isBusy && !isCommitting && session !== null && !isCodeTaskActive(session.status)
}
