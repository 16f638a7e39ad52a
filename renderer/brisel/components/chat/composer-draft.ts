/*
 * Ties a text to the draft store under its key; the component holds no copy of its own.
 */
import { useCallback, useSyncExternalStore } from 'react'
import {
  getComposerDraft,
  setComposerDraft,
  subscribeComposerDrafts,
} from '../../../lib/drafts/composer-drafts'

type NextText = string | ((current: string) => string)

/** The unsent text of a composer, which outlives the composer. */
export function useComposerDraft(key: string): readonly [string, (next: NextText) => void] {
  const text = useSyncExternalStore(subscribeComposerDrafts, () => getComposerDraft(key))
  // A function gets the text that the store holds when it is called, not the one last rendered.
  const write = useCallback(
    (next: NextText) =>
      setComposerDraft(key, typeof next === 'function' ? next(getComposerDraft(key)) : next),
    [key],
  )
  return [text, write]
}
