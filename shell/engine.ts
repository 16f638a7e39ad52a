import type { Connection, Session } from './pipe'
import type { View } from './types'

/** What partitions and downloads need to know of the running views. */
export interface ViewDirectory {
  readonly connection: Connection
  /** A session of a page in the partition. Where none is open, one opens out of sight. */
  sessionIn(partition: string): Promise<Session>
  /** Clears through the engine's own call, which knows every kind of storage of the partition. */
  clearData(partition: string, what: readonly ('cookies' | 'cache' | 'storage')[]): Promise<void>
  /** The view that shows the frame, at any depth. */
  viewOfFrame(frameId: string): View | null
}
