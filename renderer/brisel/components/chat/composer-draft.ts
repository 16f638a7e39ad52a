import { useReducer } from 'react'
import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'

type NextText = string | ((current: string) => string)

/** The unsent text of a composer, which outlives the composer. */
export function useComposerDraft(key: string): readonly [string, (next: NextText) => void] {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const write = (next: NextText): void => {
    setComposerDraft(key, typeof next === 'function' ? next(getComposerDraft(key)) : next)
    redraw()
  }
  return [getComposerDraft(key), write]
}
