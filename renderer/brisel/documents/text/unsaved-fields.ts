import { useEffect, useEffectEvent } from 'react'
import { onPageHide } from '../../../lib/page/page-hide'

const unsaved = new Set<() => void>()
let stopWatching: (() => void) | undefined

const commitAll = (): void => {
  for (const commit of unsaved) commit()
}

/** Hands over what a field holds when the page may be about to go, until the answer is called. */
export function commitOnPageHide(commit: () => void): () => void {
  // A page that goes in the middle of a word takes nothing along. One watch serves thousands of fields.
  stopWatching ??= onPageHide(commitAll)
  unsaved.add(commit)
  return () => {
    unsaved.delete(commit)
    if (unsaved.size > 0) return
    stopWatching?.()
    stopWatching = undefined
  }
}

/** Hands over what a field holds when it goes away. */
export function useUnmountFlush(commit: () => void): void {
  const latest = useEffectEvent(commit)
  useEffect(() => {
    const stop = commitOnPageHide(() => latest())
    return () => {
      stop()
      latest()
    }
  }, [])
}
