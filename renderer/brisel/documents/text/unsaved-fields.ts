import { useEffect, useEffectEvent } from 'react'
import { onPageHide } from '../../../lib/page-hide'

const unsaved = new Set<() => void>()

// A page that goes in the middle of a word takes nothing along.
onPageHide(() => {
  for (const commit of unsaved) commit()
})

/** Hands over what a field holds when the page may be about to go, until the answer is called. */
export function commitOnPageHide(commit: () => void): () => void {
  unsaved.add(commit)
  return () => unsaved.delete(commit)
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
