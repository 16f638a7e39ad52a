import { useEffect, useState } from 'react'
import { onAnswer } from '../../../lib/on-answer'
import { codingApi } from '../../api/coding/client'
import type { PromptReference } from '../../api/coding/records/session'

const SEARCH_AFTER_MS = 100
const MOST_SHOWN = 8
const NONE: readonly PromptReference[] = []

/** Files of a task that fit what is written after an at sign. */
export function useMentions(taskId: string, query: string | null) {
  const [found, setFound] = useState(NONE)
  const [picked, setPicked] = useState({ query, index: 0 })
  if (query === null && found !== NONE) setFound(NONE)
  useEffect(() => {
    if (query === null) return
    let drop = () => {}
    const timer = setTimeout(() => {
      const files = codingApi.workspaceFiles(taskId, query)
      drop = onAnswer(
        files,
        (items) => setFound(items.slice(0, MOST_SHOWN)),
        () => setFound(NONE),
      )
    }, SEARCH_AFTER_MS)
    return () => {
      clearTimeout(timer)
      drop()
    }
  }, [taskId, query])
  const index = picked.query === query ? Math.min(picked.index, found.length - 1) : 0
  return {
    results: found,
    index,
    move: (by: 1 | -1) => setPicked({ query, index: (index + by + found.length) % found.length }),
    close: () => setFound(NONE),
  }
}
