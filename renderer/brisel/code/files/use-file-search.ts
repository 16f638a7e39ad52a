/*
 * Keeps what is typed apart from what is searched for: `query` follows each keystroke, and
 * `wanted` catches up after a pause and drives the load.
 */
import { useEffect, useState } from 'react'
import { workspaceFilesApi } from '../../api/coding/operations/files'
import { useLoad } from '../../components/common/use-load'

const PAUSE_MS = 180

/** Looks for what the person types, once they pause. */
export function useFileSearch(taskId: string, resourceId: string | undefined) {
  const [query, setQuery] = useState('')
  const [wanted, setWanted] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setWanted(query), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [query])
  const hasWords = query.trim() !== ''
  // Both are checked: `wanted` lags behind, so it may still be blank after the first letter, or
  // still hold old words once the field is cleared.
  const isOn = hasWords && wanted.trim() !== ''
  const found = useLoad(isOn ? `${taskId} ${resourceId}` : null, wanted, () =>
    workspaceFilesApi.search(taskId, wanted, resourceId),
  )
  return {
    query,
    setQuery,
    hits: found.value ?? [],
    error: found.error,
    isLoading: hasWords && (query !== wanted || found.isLoading),
  }
}
