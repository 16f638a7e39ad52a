/** Where the agent hears of an artifact that is open, and answers. */
import { createStore, type Store } from '../../../lib/store'
import { allocateConversationId } from '../../api/conversations'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { reachesServer } from '../store/queue'
import { findTask, tasks } from '../store/tasks'
import { workOf } from '../store/work'
import { resolveArtifactTask } from '../send/artifact-origin'
import { sendFromArtifact, type ArtifactMessage } from '../send/from-artifact'

export interface ArtifactChat {
  /** Null until there is one. */
  readonly taskId: Store<string | null>
  /** The task that the next message goes to, which may only begin with it. */
  readonly find: () => Promise<string>
  /** Answers whether it was sent. The person stays where they are. */
  readonly send: (
    prompt: string,
    more?: Pick<ArtifactMessage, 'id' | 'attachments' | 'docContext'>,
  ) => Promise<boolean>
  /** Whether the server gets the message. */
  readonly arrives: (id: string) => Promise<boolean>
}

/** @param openedFrom the task that showed the artifact */
export function openArtifactChat(
  artifact: ArtifactRecord,
  openedFrom: string | null,
): ArtifactChat {
  const taskId = createStore(openedFrom)
  /** For where the task that made it is gone, or unknown. */
  const ownId = allocateConversationId()

  async function find(): Promise<string> {
    if (findTask(ownId)) return ownId
    const origin = await resolveArtifactTask(artifact, tasks.get())
    const id = origin.id && origin.id === openedFrom ? origin.id : ownId
    taskId.set(id)
    return id
  }
  return {
    taskId,
    find,
    send: async (prompt, more) =>
      sendFromArtifact({
        artifact,
        prompt,
        conversationId: await find(),
        inBackground: true,
        ...more,
      }),
    arrives: async (id) => reachesServer(workOf(taskId.get() ?? ''), id),
  }
}
