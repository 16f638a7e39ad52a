/*
 * Gathers the counts for one project from its tasks and from the stores, and leaves out the zeros.
 * The memory count is asked for after a short wait and reaches the result through the store.
 */
import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { isArtifactOf, isScheduleOf } from '../../lib/project-facts'
import type { ProjectRecord } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'
import { useArtifactCount } from '../../state/data/artifacts'
import { countProjectMemories, projectMemories } from '../../state/data/project-memories'
import { schedules } from '../../state/data/schedules'

/** Whoever scrolls past asks for nothing. */
const LOOKED_AT_AFTER_MS = 150

/** What there is in a project, without what there is none of. */
export function useProjectCounts(project: ProjectRecord, tasks: readonly TaskRecord[]) {
  const { id = '', shared } = project
  // Stands at 0, and so stays hidden, until the store has an entry for this id.
  const memories = useStore(projectMemories).get(id) ?? 0
  const scheduled = useStore(schedules)
  const made = useArtifactCount((one) => isArtifactOf(one, project))
  useEffect(() => {
    if (shared) return
    // Unmounting within 150 ms clears the timer before the request is made. Shared projects don't
    // get this far.
    const timer = setTimeout(() => void countProjectMemories({ id }), LOOKED_AT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [id, shared])
  // The order here is the order of the result; `as const` keeps each name a literal type.
  const counts = [
    ['tasks', tasks.length],
    ['memories', memories],
    ['schedules', shared ? 0 : scheduled.filter((one) => isScheduleOf(one, project)).length],
    ['artifacts', made],
  ] as const
  return counts.filter(([, count]) => count > 0)
}
