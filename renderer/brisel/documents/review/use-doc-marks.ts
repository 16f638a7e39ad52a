/*
 * Turns the comment threads of a document into what its page draws: where threads are anchored,
 * their states, and the blocks to mark or highlight. The review's stores feed one memo, which
 * finds the anchors first, since the other marks are read from them. While the comments are closed
 * the memo gets no document, and no anchors are sought.
 */
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import type { DocRecord } from '../../../../shared/documents/document'
import { createStore, useStore } from '../../../lib/store'
import {
  commentedBlockIds,
  docAnchorMap,
  docAnchorStates,
  type DocAnchors,
} from '../../lib/comments/doc-anchors'
import type { Thread } from '../../lib/comments/thread'
import type { DocReview } from './doc-review'

const FOCUS_MS = 1600
/**
 * One array for good: React compares snapshots by identity, and a new one at each read would
 * render without end.
 */
const NO_THREADS: readonly Thread[] = []
const NEVER = () => () => undefined
const CLOSED = createStore(false)
const NOBODY = createStore('')

export interface DocMarks {
  readonly anchors: DocAnchors
  readonly states: Readonly<Record<string, string>>
  readonly commented: ReadonlySet<string>
  /** The blocks of the comment that somebody looks at. */
  readonly highlighted: ReadonlySet<string>
  readonly isOpen: boolean
  readonly isPlacing: boolean
}

const NO_ANCHORS: DocAnchors = new Map()

/** What the comments of a document mark in it, while they are open. */
export function useDocMarks(review: DocReview | undefined, doc: DocRecord | null): DocMarks {
  const isOpen = useStore(review?.isOpen ?? CLOSED)
  const isPlacing = useStore(review?.isPlacing ?? CLOSED)
  const pointed = useStore(review?.pointed ?? NOBODY)
  const focused = useStore(review?.focused ?? NOBODY)
  const threads = useSyncExternalStore(
    review?.comments.state.subscribe ?? NEVER,
    () => review?.comments.state.get().threads ?? NO_THREADS,
  )
  useEffect(() => {
    if (!focused) return undefined
    const timer = setTimeout(() => review?.focused.set(''), FOCUS_MS)
    // A newer focus stops the older timer, which would else clear it too early.
    return () => clearTimeout(timer)
  }, [focused, review])
  // Else each change would have new marks, and with them each block of the page.
  const marked = isOpen ? doc : null
  return useMemo(() => {
    const anchors = marked ? docAnchorMap(marked, threads) : NO_ANCHORS
    // An id without an anchor adds nothing, and a thread both pointed at and focused counts once.
    const looked = [pointed, focused].flatMap((id) => anchors.get(id)?.blockIds ?? [])
    return {
      anchors,
      states: isOpen ? docAnchorStates(threads, anchors) : {},
      commented: commentedBlockIds(threads, anchors),
      highlighted: new Set(looked),
      isOpen,
      isPlacing,
    }
  }, [isOpen, isPlacing, marked, threads, pointed, focused])
}
