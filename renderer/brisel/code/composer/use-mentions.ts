/*
 * Turns the text after an at sign into a short list of files with one of them picked. A pause in
 * typing starts the search; until its answer is in, the files of the earlier search are narrowed
 * down here. Both the found files and the pick remember their query, which tells whether they
 * still count.
 */
import { useEffect, useState } from 'react'
import { onAnswer } from '../../../lib/on-answer'
import { codingApi } from '../../api/coding/client'
import type { PromptReference } from '../../api/coding/records/session'

const SEARCH_AFTER_MS = 100
const MOST_SHOWN = 8

interface Found {
  /** What was looked for. */
  readonly query: string | null
  readonly files: readonly PromptReference[]
}
const NONE: Found = { query: null, files: [] }

const fits =
  (query: string) =>
  ({ name, path }: PromptReference): boolean =>
    `${path} ${name}`.toLowerCase().includes(query.toLowerCase())

/** Files of a task that fit what is written after an at sign. */
export function useMentions(taskId: string, query: string | null) {
  const [found, setFound] = useState(NONE)
  const [picked, setPicked] = useState({ query, index: 0 })
  // Set during rendering: the comparison with the one NONE object keeps this from repeating.
  if (query === null && found !== NONE) setFound(NONE)
  useEffect(() => {
    if (query === null) return
    // Does nothing until the timer has fired, since the cleanup may run before there is a request
    // to drop.
    let drop = () => {}
    const timer = setTimeout(() => {
      const files = codingApi.workspaceFiles(taskId, query)
      drop = onAnswer(
        files,
        (items) => setFound({ query, files: items.slice(0, MOST_SHOWN) }),
        () => setFound({ query, files: [] }),
      )
    }, SEARCH_AFTER_MS)
    return () => {
      clearTimeout(timer)
      drop()
    }
  }, [taskId, query])
  const isSearching = query !== found.query
  // Whoever types on and chooses at once must not get a file of the earlier search.
  const files = isSearching ? found.files.filter(fits(query ?? '')) : found.files
  // A new query starts at the top. A shorter list pulls the pick back: 5 with three files left
  // becomes 2, and with no files it is -1, which finds none.
  const index = picked.query === query ? Math.min(picked.index, files.length - 1) : 0
  return {
    results: files,
    isSearching,
    index,
    // Goes round at both ends: of three files, from 0 by -1 gives (0 - 1 + 3) % 3 = 2.
    move: (by: 1 | -1) => setPicked({ query, index: (index + by + files.length) % files.length }),
    close: () => setFound({ query, files: [] }),
  }
}
