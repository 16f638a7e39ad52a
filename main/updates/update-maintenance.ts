import { openQueues } from '../../shared/queues'

/**
 * The gate for all that changes what is installed: one after another. Whoever also needs the server's own
 * queue takes it inside. A step in here must not wait for another one.
 */
const turns = openQueues()

export const withUpdateMaintenance = <T>(operation: () => Promise<T>): Promise<T> =>
  turns.take('update', operation)

/** Resolves when no update is changing what is installed. */
export const awaitUpdateMaintenanceIdle = (): Promise<void> => turns.ended('update')
