/*
 * Searches work items for one account as the person types. The typed text first rests, then forms
 * the subject of a load, and the result is reduced to items, a flag and an error text that can be
 * shown directly.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import type { WorkConnection } from '../../links/work-links'
import { useLoad } from '../../../components/common/use-load'

const SEARCH_AFTER_MS = 250
const MOST_RESULTS = 20

/** A text once nobody has changed it for a moment. */
function useRestingText(text: string): string {
  const [resting, setResting] = useState(text)
  useEffect(() => {
    // Each change clears the timer before it. Typing 'a' and then 'ab' 100 ms later gives one
    // update, 'ab', 250 ms after the second key.
    const timer = setTimeout(() => setResting(text), SEARCH_AFTER_MS)
    return () => clearTimeout(timer)
  }, [text])
  return resting
}

/** @param account null while nobody searches */
export function useWorkItems(
  projectId: string | null,
  account: WorkConnection | null,
  typed: string,
) {
  const t = useTexts('code')
  // Trimmed before it rests, so added spaces start no new search.
  const query = useRestingText(typed.trim())
  const { provider = '', name = '' } = account ?? {}
  // Holds everything the answer depends on, the limit aside, which is constant. Another account or
  // project is thus another subject.
  const subject = JSON.stringify([projectId, provider, name, query])
  const { value, error, isLoading } = useLoad(account && subject, '', () =>
    codingApi.searchWorkItems(projectId, {
      provider,
      query,
      connection_name: name,
      limit: MOST_RESULTS,
    }),
  )
  return {
    items: value?.items ?? [],
    isSearching: isLoading || query !== typed.trim(),
    error: error === undefined ? '' : messageOf(error, t('taskSourceLinks.searchFailed')),
  }
}
