import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import type { WorkItem } from '../../../api/coding/records/projects'
import type { WorkConnection } from '../../links/work-links'

const SEARCH_AFTER_MS = 250
const MOST_RESULTS = 20

interface Found {
  /** What was looked for. */
  readonly of: string
  readonly items: readonly WorkItem[]
  readonly error: string
}

/** @param account null while nobody searches */
export function useWorkItems(
  projectId: string | null,
  account: WorkConnection | null,
  query: string,
) {
  const t = useTexts('code')
  const [found, setFound] = useState<Found>({ of: '', items: [], error: '' })
  const provider = account?.provider
  const name = account?.name
  const wanted = account ? JSON.stringify([projectId, provider, name, query.trim()]) : ''
  const search = useEffectEvent(() =>
    codingApi
      .searchWorkItems(projectId, {
        provider: provider ?? '',
        query: query.trim(),
        connection_name: name ?? null,
        limit: MOST_RESULTS,
      })
      .then(
        ({ items }) => ({ of: wanted, items, error: '' }),
        (failure: unknown) => ({
          of: wanted,
          items: [],
          error: messageOf(failure) || t('taskSourceLinks.searchFailed'),
        }),
      ),
  )
  useEffect(() => {
    if (wanted === '') return
    let isLatest = true
    const timer = setTimeout(async () => {
      const next = await search()
      if (isLatest) setFound(next)
    }, SEARCH_AFTER_MS)
    return () => {
      isLatest = false
      clearTimeout(timer)
    }
  }, [wanted])
  const isSearching = wanted !== '' && found.of !== wanted
  return isSearching ? { items: [], error: '', isSearching } : { ...found, isSearching }
}
