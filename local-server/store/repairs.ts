import type { Item } from '../../node/collection'

/** A change that the agent makes for a comment, until the person has said what becomes of it. */
export interface Repair extends Item {
  readonly artifactId: string
  readonly path: string
  readonly baseRevisionId: string
  /** The version with the change. Empty until there is one. */
  readonly revisionId: string
  /** All versions that the agent made for it. Older ones know only the last. */
  readonly made?: readonly string[]
  readonly commentThreadId: string | null
  /** Where the agent is asked for it. */
  readonly conversationId: string
  readonly createdAt: string
  readonly status:
    | 'queued'
    | 'ready'
    | 'accepted'
    | 'rejected'
    | 'no_change'
    | 'conflict'
    | 'cancelled'
    | 'discarded'
}

export const isOpenRepair = ({ status }: Repair): boolean =>
  status === 'queued' || status === 'ready'
