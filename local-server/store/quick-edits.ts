import type { Item } from '../../node/collection'

/** A change that the agent made to an artifact where the person had it open. */
export interface QuickEdit extends Item {
  readonly artifactId: string
  readonly request: string
  readonly summary: string
  readonly at: string
  /** The versions before and after it. */
  readonly previousRevisionId: string | null
  readonly revisionId: string
  /** All versions that it made. Older ones know only the last. */
  readonly made?: readonly string[]
  /** The chat that shows it, and its message there. */
  readonly conversationId: string | null
  readonly messageId: string | null
  readonly undone: boolean
}
