/** What the agent made and the person looks at, above the screen that they came from. */
import { createStore } from '../../../lib/store'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { openDocument } from '../beside'
import { selection } from '../store/selection'
import { shownTask } from '../store/shown-conversation'

export interface OpenedArtifact {
  /** Each opening begins anew, also one of the same artifact. */
  readonly number: number
  readonly artifact: ArtifactRecord
  /** The task that it was opened from. */
  readonly taskId: string | null
  /** The share menu is what it was opened for. */
  readonly asksToShare: boolean
}

export const openedArtifact = createStore<OpenedArtifact | null>(null)

let openings = 0

function open(artifact: ArtifactRecord, asksToShare: boolean): void {
  const isInTask = selection.get().route === 'task'
  openings += 1
  if (isInTask && isDocArtifact(artifact)) {
    return openDocument({ artifact, opening: openings })
  }
  const taskId = isInTask ? (shownTask()?.id ?? null) : null
  openedArtifact.set({ number: openings, artifact, taskId, asksToShare })
}

/** A document that is written together stands beside its task. All else opens above the screen. */
export const openArtifact = (artifact: ArtifactRecord): void => open(artifact, false)

/** Opens it with the menu in which it is shared. */
export const openToShare = (artifact: ArtifactRecord): void => open(artifact, true)

export const closeArtifact = (): void => openedArtifact.set(null)
