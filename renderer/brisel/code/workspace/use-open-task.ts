import { useStore } from '../../../lib/store'
import type { CodingSession } from '../../api/coding/records/session'
import { codeNavigation } from '../data/navigation'
import { useCodeProjects } from '../data/use-code-projects'
import { useCodeTaskList } from '../data/use-code-task-list'
import { useProjectActions } from '../data/use-project-actions'
import { useQueuedResume } from '../data/use-queued-resume'
import { useCodeSessionLive } from '../session/live/use-code-session-live'

/** Follows the task that the workspace shows. Null where it shows something else, or not yet. */
export function useOpenTask(isActive: boolean): CodingSession | null {
  const { selectedId, isNewTask, route } = useStore(codeNavigation)
  const shownId = isNewTask || route !== null ? null : selectedId
  const live = useCodeSessionLive(shownId, isActive)
  const { tasks } = useCodeTaskList(isActive, live.session)
  // The list knows it first.
  const session = live.session ?? tasks.find(({ id }) => id === shownId) ?? null
  useCodeProjects(session?.project_id ?? null)
  useProjectActions(session?.id ?? null, isActive)
  useQueuedResume(session)
  return session
}
