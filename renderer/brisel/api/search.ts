/*
 * Asks the server's `/search` for a query and shapes each result by `SEARCH_RESULT`, which also
 * yields the `SearchResult` type.
 */
import { recordsOf } from '../../../shared/json'
import { shaped, type Shaped } from '../lib/records'
import { apiRecord, withQuery } from './core'

/** `type` is "task" for a conversation. */
const SEARCH_RESULT = { type: 'text', id: 'text', title: 'text', subtitle: 'text' } as const
export type SearchResult = Shaped<typeof SEARCH_RESULT>

export async function searchBrisel(
  query: string,
  signal?: AbortSignal,
): Promise<{ readonly results: readonly SearchResult[] }> {
  // Blanks alone cost no request; any other query is sent as typed, untrimmed.
  if (query.trim() === '') return { results: [] }
  const { results } = await apiRecord(withQuery('/search', { q: query }), { signal })
  return { results: recordsOf(results).map((result) => shaped(result, SEARCH_RESULT)) }
}
