/** What the person is being asked to confirm. Null where nothing is asked. */
import { createStore } from '../../../lib/store'
import type { ProjectRecord } from '../../lib/projects'
import type { DisplayMessage } from '../../lib/turn/types'

export const taskToDelete = createStore<string | null>(null)

/** A stored exchange has an id; a row that was never sent is known by itself. */
export type ExchangeToDelete =
  | { readonly taskId: string; readonly messageId: string }
  | { readonly taskId: string; readonly localRow: DisplayMessage }
export const exchangeToDelete = createStore<ExchangeToDelete | null>(null)

export const projectToDelete = createStore<ProjectRecord | null>(null)
