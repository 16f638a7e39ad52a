import { fetchSessionResult, type SessionResult } from '../../api/conversations'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { TaskRecord } from '../../lib/turn/types'

/** The task that made an artifact. Both are empty when it is gone, or lies in another project. */
export interface ArtifactTask {
  readonly id: string
  readonly task: TaskRecord | null
}
const NONE: ArtifactTask = { id: '', task: null }

type InProject = Readonly<{ projectId?: string | null; projectName?: string | null }>

/** Ids decide where both have one, then names. What neither tells cannot part them. */
export function sameArtifactProject(artifact: InProject, task: InProject): boolean {
  if (artifact.projectId && task.projectId) return artifact.projectId === task.projectId
  if (artifact.projectName && task.projectName) return artifact.projectName === task.projectName
  return true
}

export async function resolveArtifactTask(
  artifact: ArtifactRecord,
  tasks: readonly TaskRecord[],
  fetchTask: (id: string) => Promise<SessionResult> = fetchSessionResult,
): Promise<ArtifactTask> {
  const id = artifactOriginConversationId(artifact)
  if (id === '') return NONE
  const listed = tasks.find((task) => task.id === id)
  const result = listed ? null : await fetchTask(id).catch(() => null)
  const task = listed ?? (result?.status === 'ok' ? result.task : null)
  return task && sameArtifactProject(artifact, task) ? { id, task } : NONE
}
