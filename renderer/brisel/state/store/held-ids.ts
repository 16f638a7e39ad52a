import { isTemporaryId } from '../../../lib/temporary-id'

/**
 * Ids of tasks that the server may not know yet. Nothing is asked for under them: it would answer
 * that there is no such task.
 */
const held = new Set<string>()

export function holdConversationId(id: string): void {
  if (id) held.add(id)
}

export function releaseConversationId(id: string): void {
  held.delete(id)
}

export const isOptimisticConversationId = (id: unknown): boolean =>
  typeof id === 'string' && (isTemporaryId(id) || held.has(id))
