/*
 * Searches Notion through each given connection after a pause in typing, and reports pages,
 * progress and errors to the component. `usePageSearch` starts and cancels the timer and the
 * requests; `searchAll` merges what the connections return. Each stored answer carries its query,
 * and comparing that with the current one tells whether a search is still pending.
 */
import { useEffect, useState } from 'react'
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { type SavedConnection, searchNotionPages } from '../../api/connections/connectors'

export interface FoundPage {
  readonly id: string
  readonly title: string
  readonly url: string
  readonly isDatabase: boolean
  readonly connectionName: string
  readonly workspace: string
}

export const NOTION_MIN_QUERY = 2
const NOTION_SEARCH_DEBOUNCE_MS = 350

interface Answer {
  readonly query: string
  readonly pages: readonly FoundPage[]
  readonly error: string
}

/** Looks in all connections at once, when the person pauses. */
export function usePageSearch(connections: readonly SavedConnection[], typed: string) {
  // Trimmed before measuring, so " a " counts as one character and starts no search.
  const query = typed.trim()
  const isLongEnough = query.length >= NOTION_MIN_QUERY
  // The empty query can never equal one that is long enough, so the first search counts as pending
  // from the first keystroke that qualifies.
  const [answer, setAnswer] = useState<Answer>({ query: '', pages: [], error: '' })
  // `connections` is compared by identity: a caller that passes a new array on every render would
  // restart the timer each time.
  useEffect(() => {
    if (!isLongEnough) return
    const stop = new AbortController()
    const timer = setTimeout(async () => {
      const found = await searchAll(connections, query, stop.signal)
      // An aborted search can still finish, and its late answer would otherwise replace that of a
      // newer query.
      if (!stop.signal.aborted) setAnswer({ query, ...found })
    }, NOTION_SEARCH_DEBOUNCE_MS)
    return () => {
      clearTimeout(timer)
      stop.abort()
    }
  }, [connections, query, isLongEnough])
  // Pages of the previous query stay until the new answer arrives, while an old error is hidden at
  // once.
  return {
    isLongEnough,
    isSearching: isLongEnough && answer.query !== query,
    pages: isLongEnough ? answer.pages : [],
    error: isLongEnough && answer.query === query ? answer.error : '',
  }
}

async function searchAll(
  connections: readonly SavedConnection[],
  query: string,
  signal: AbortSignal,
): Promise<Omit<Answer, 'query'>> {
  // `allSettled` lets one connection fail without losing the pages of the others.
  const searches = await Promise.allSettled(
    connections.map(async ({ name, display_name: workspace }) =>
      (await searchNotionPages(name, query, { signal })).map((page) => ({
        id: textOf(page['id']),
        title: textOf(page['title']),
        url: textOf(page['url']),
        isDatabase: page['type'] === 'database',
        connectionName: name,
        workspace: workspace || name,
      })),
    ),
  )
  const pages = searches.flatMap((search) => (search.status === 'fulfilled' ? search.value : []))
  const failed = searches.find((search) => search.status === 'rejected')
  // A failure is reported only if no pages were found at all. With three pages from one connection
  // and a failure in another, the pages show and the error stays silent.
  const error = pages.length === 0 && failed ? messageOf(failed.reason) : ''
  const couldNot = sharedTranslator('library')('connectFailures.searchNotion')
  return { pages, error: failed && pages.length === 0 ? error || couldNot : '' }
}
