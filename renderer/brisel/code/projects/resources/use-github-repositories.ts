/*
 * Loads the repositories of one account page by page into a single state. The `loading` flag
 * drives it: `load` sets it with a page number, the first effect then sends the request, and the
 * answer adds its items and clears the flag. During a search a second effect asks for the next
 * page after a short pause, until there is none or one fails. Nothing empties the pages when
 * `connectionName` changes, which is why the owner must be mounted anew.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { onAnswer } from '../../../../lib/on-answer'
import { codingApi } from '../../../api/coding/client'
import type { GitHubRepository } from '../../../api/coding/records/projects'

const NEXT_PAGE_AFTER_MS = 250

interface Pages {
  /** By the address that they are cloned from: pages may overlap. */
  readonly byUrl: ReadonlyMap<string, GitHubRepository>
  readonly page: number
  readonly next: number | undefined
  readonly loading: boolean
  readonly error: string
}

/**
 * Begins as loading, so the first effect asks for page 1 on mount without a call to `load`.
 */
const FIRST: Pages = { byUrl: new Map(), page: 1, next: undefined, loading: true, error: '' }

/**
 * What an account can see, page by page. Draw its owner anew for each account.
 * @param isSearching reads on to the last page, as the service is not asked for words
 */
export function useGitHubRepositories(connectionName: string, isSearching: boolean) {
  const t = useTexts('code')
  const [pages, setPages] = useState(FIRST)
  const { byUrl, page, next, loading, error } = pages
  // A next page that isn't beyond the current one counts as none: on page 3, an answer of 3 or 2
  // ends the reading instead of repeating it.
  const hasMore = next !== undefined && next > page
  const load = (number: number) =>
    setPages((before) => ({ ...before, page: number, next: undefined, loading: true, error: '' }))

  useEffect(() => {
    if (!loading) return
    return onAnswer(
      codingApi.githubRepositories(connectionName, page),
      (answer) =>
        setPages((before) => ({
          ...before,
          byUrl: new Map([
            ...before.byUrl,
            ...answer.items.map((item) => [item.clone_url, item] as const),
          ]),
          next: answer.next_page,
          loading: false,
        })),
      (failure) =>
        setPages((before) => ({
          ...before,
          loading: false,
          error: messageOf(failure, t('repositoryPicker.loadFailed')),
        })),
    )
  }, [connectionName, page, loading, t])

  const goesOn = isSearching && !loading && !error && hasMore
  useEffect(() => {
    if (!goesOn) return
    const timer = setTimeout(() => load(next), NEXT_PAGE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [goesOn, next])

  return {
    items: [...byUrl.values()],
    loading,
    error,
    hasMore,
    loadMore: () => {
      if (hasMore && !loading) load(next)
    },
    // `page` still holds the number that failed, so the same page is asked for again and the
    // earlier items stay.
    retry: () => load(page),
  }
}
