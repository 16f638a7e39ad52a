/*
 * Fetches the server's notices and marks one or all of them as read. The requests share a helper
 * with a short time-out that answers null on a 404, so callers must tell null from an empty list.
 */
import { identified, type Identified } from '../lib/records'
import {
  SHORT_REQUEST_TIMEOUT_MS,
  apiRecord,
  route,
  whenRefused,
  withQuery,
  type ApiRequest,
} from './core'

/** Null where the server has no notices. */
const ask = (path: string, request?: ApiRequest) =>
  whenRefused([404], null, apiRecord(path, { timeoutMs: SHORT_REQUEST_TIMEOUT_MS, ...request }))

/** What the server wants to tell the person. */
export async function fetchNotices({ limit = 50 } = {}): Promise<{
  readonly notices: readonly Identified[]
  /**
   * Taken from the server, not counted from `notices`, which holds no more than was asked for.
   */
  readonly unreadCount: number
} | null> {
  const answer = await ask(withQuery('/notices/', { limit }))
  if (!answer) return null
  const { notices, unreadCount } = answer
  return {
    notices: identified(notices),
    unreadCount: typeof unreadCount === 'number' ? unreadCount : 0,
  }
}

export const markNoticeRead = (id: string) => ask(route`/notices/${id}/read`, { method: 'POST' })

export const markAllNoticesRead = () => ask('/notices/read-all', { method: 'POST' })
