import type { JsonRecord } from '../../../../shared/json'
import type { ProjectRecord } from '../../lib/projects'
import type { ConnectionRef, DocContext, MessageAttachment, TaskRecord } from '../../lib/turn/types'

/** What a new task may be started with. */
export interface NewTaskOptions {
  /** Names the message. It is the same one, where it was sent before and nobody knows whether it has arrived. */
  readonly id?: string
  readonly project?: ProjectRecord | null
  /** An id that the caller has allocated. */
  readonly conversationId?: string | null
  /** Without them, those of the composer where `fromComposer` is set. */
  readonly attachments?: readonly MessageAttachment[]
  /** Takes the composer's attachments, and clears them. */
  readonly fromComposer?: boolean
  /** Starts without leaving the screen that is shown. */
  readonly background?: boolean
  readonly disabledConnections?: readonly ConnectionRef[]
  /** The page in the browser beside the screen doesn't go along. */
  readonly leaveBrowserPage?: boolean
  readonly harness?: string
  readonly docContext?: DocContext | null
  readonly output?: unknown
  /** For analytics alone. */
  readonly taskMode?: JsonRecord | null
  readonly startVia?: string
  readonly entryExampleId?: string
}

export interface FollowUpOptions {
  /** As for a new task. */
  readonly id?: string
  /** Without it the open task. */
  readonly targetTask?: TaskRecord
  /** Never takes the text as the answer to an open question. */
  readonly skipPendingAnswer?: boolean
  readonly docContext?: DocContext | null
  readonly output?: unknown
  readonly modelOverride?: string
}
