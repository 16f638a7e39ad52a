/** What the tasks of a project tell about it. */
import type { ArtifactRecord } from './artifacts/artifact-kinds'
import type { ProjectRecord } from './projects'
import { timeOf } from './relative-time'
import type { ScheduleRecord } from './schedules/schedule'
import type { TaskRecord } from './turn/types'

const ACTIVE_WITHIN_MS = 3_600_000

const touchedAt = ({ updatedAt, subtitle }: TaskRecord): number => timeOf(updatedAt || subtitle)

function groupBy(
  tasks: readonly TaskRecord[],
  keyOf: (task: TaskRecord) => string | null | undefined,
): ReadonlyMap<string, readonly TaskRecord[]> {
  const groups = new Map<string, TaskRecord[]>()
  for (const task of tasks) {
    const key = keyOf(task)
    const group = key && groups.get(key)
    if (group) group.push(task)
    else if (key) groups.set(key, [task])
  }
  return groups
}

/** Finds the tasks of a project by its name or its folder, in their order. */
export function indexProjectTasks(
  tasks: readonly TaskRecord[],
): (project: ProjectRecord) => readonly TaskRecord[] {
  const byName = groupBy(tasks, ({ projectName }) => projectName)
  const byPath = groupBy(tasks, ({ projectPath }) => projectPath)
  return ({ shared, name, path }) => {
    if (shared) return []
    const named = (name && byName.get(name)) || []
    const elsewhere = (path && byPath.get(path)) || []
    return [...named, ...elsewhere.filter((task) => task.projectName !== name)]
  }
}

/** @param running how many of them run */
export const isProjectActive = (
  tasks: readonly TaskRecord[],
  running: number,
  now = Date.now(),
): boolean => running > 0 || tasks.some((task) => now - touchedAt(task) < ACTIVE_WITHIN_MS)

/** Of two at the same time, the one that is listed first. */
export const lastProjectTask = (tasks: readonly TaskRecord[]): TaskRecord | undefined =>
  tasks.reduce<TaskRecord | undefined>(
    (last, task) => (last && timeOf(task.updatedAt) <= timeOf(last.updatedAt) ? last : task),
    undefined,
  )

/** In milliseconds. 0 where nothing has happened yet. */
export const projectLastActivity = (
  { shared, modified_at: modifiedAt }: ProjectRecord,
  tasks: readonly TaskRecord[],
): number =>
  shared ? timeOf(modifiedAt) : tasks.reduce((last, task) => Math.max(last, touchedAt(task)), 0)

export const isScheduleOf = (schedule: ScheduleRecord, { id, name }: ProjectRecord): boolean =>
  schedule.projectId ? schedule.projectId === id : Boolean(name) && schedule.project === name

/** An artifact of an older server knows only its file. */
export const isArtifactOf = (
  { projectId, path = '' }: ArtifactRecord,
  { id, path: folder }: ProjectRecord,
): boolean =>
  projectId ? projectId === id : folder ? path.startsWith(`${folder.replace(/\/+$/, '')}/`) : false
