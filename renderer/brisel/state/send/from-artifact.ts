import { SHORT_REQUEST_TIMEOUT_MS } from '../../api/core'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { DocContext, MessageAttachment } from '../../lib/turn/types'
import {
  fetchConversationForRoute,
  loadOpenedConversation,
  openConversation,
} from '../settle/open-conversation'
import { removeHere } from '../settle/delete-task'
import { isOptimisticConversationId } from '../store/held-ids'
import { projects } from '../store/projects'
import { findTask, tasks } from '../store/tasks'
import { resolveArtifactTask } from './artifact-origin'
import { sendInTask } from './follow-up'
import { startAppTask } from './start-task'

export interface ArtifactMessage {
  readonly artifact: ArtifactRecord
  readonly prompt: string
  /** Names the message. */
  readonly id?: string
  /** Where the message should go. Without it, or where that is no task of the artifact: a new task. */
  readonly conversationId?: string | null
  readonly attachments?: readonly MessageAttachment[]
  /** What it is about, in a document. */
  readonly docContext?: DocContext
  /** Stays on the screen that is shown. */
  readonly inBackground?: boolean
}

/** Tasks that began with such a message. What is said next about the artifact belongs there, too. */
const begun = new Set<string>()

/** Tells the agent something about an artifact, in the task that made it if that is still there. */
export async function sendFromArtifact(message: ArtifactMessage): Promise<boolean> {
  const { artifact, prompt, conversationId: id, inBackground = false, ...options } = message
  const isKnown = Boolean(id && (findTask(id) || id === artifactOriginConversationId(artifact)))
  const isBegun = Boolean(id && begun.has(id) && findTask(id))
  const origin = isKnown && !isBegun ? await resolveArtifactTask(artifact, tasks.get()) : null
  if (!id || (!isBegun && origin?.id !== id)) {
    const project = projects.get().find((one) => one.id === artifact.projectId)
    const conversationId = isKnown ? null : id
    if (conversationId) begun.add(conversationId)
    const place = { project, conversationId, background: inBackground, disabledConnections: [] }
    return startAppTask(prompt, { ...options, ...place })
  }
  // The server may not know the task yet.
  const result = isOptimisticConversationId(id)
    ? null
    : await fetchConversationForRoute(id, { timeoutMs: SHORT_REQUEST_TIMEOUT_MS })
  if (result?.status === 'not_found') {
    removeHere(id)
    return false
  }
  const data = result?.status === 'ok' ? { id, ...result } : undefined
  await (inBackground ? loadOpenedConversation(id, data, false) : openConversation(id, data))
  const targetTask = findTask(id)
  return (
    targetTask !== undefined &&
    sendInTask(prompt, options.attachments ?? [], {
      ...options,
      targetTask,
      skipPendingAnswer: true,
    })
  )
}
