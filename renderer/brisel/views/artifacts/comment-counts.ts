/** How many comments are open on an artifact: asked for those that somebody looks at. */
import { useEffect } from 'react'
import { createStore, useStore } from '../../../lib/store'
import { listCommentThreads } from '../../api/publishing/comments'
import { canPreviewDocument } from '../../components/document-preview/preview-type'
import { commentsKeyOf } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { fewAtOnce } from './few-at-once'

interface Counted {
  /** The state of the artifact that it was counted for. An old number shows until the new one is there. */
  readonly mtime: number | undefined
  readonly count: number
}

const counts = createStore<ReadonlyMap<string, Counted>>(new Map())

/** Whoever scrolls past asks for nothing. */
const LOOKED_AT_AFTER_MS = 150

/** Reviewers have other places for them, and other kinds of documents none. */
const countsComments = (artifact: ArtifactRecord): boolean =>
  artifact.capabilities?.['role'] !== 'reviewer' && !canPreviewDocument(artifact)

const waiting = new Map<string, number | undefined>()

const queue = fewAtOnce(async (key: string) => {
  const mtime = waiting.get(key)
  const at = key.indexOf('/')
  const { threads } = await listCommentThreads(key.slice(0, at), key.slice(at + 1)).catch(() => ({
    threads: [],
  }))
  const open = threads.filter(({ status = '' }) => !['resolved', 'dismissed'].includes(status))
  counts.set(new Map([...counts.get(), [key, { mtime, count: open.length }]]))
})

export function useOpenComments(artifact: ArtifactRecord): number {
  const key = countsComments(artifact) ? commentsKeyOf(artifact) : ''
  const { mtime } = artifact
  const known = useStore(counts).get(key)
  const isCounted = known !== undefined && known.mtime === mtime
  useEffect(() => {
    if (key === '' || isCounted) return
    const timer = setTimeout(() => {
      waiting.set(key, mtime)
      queue.add(key)
    }, LOOKED_AT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [key, mtime, isCounted])
  return known?.count ?? 0
}

/** Somebody looked at it, and may have commented. */
export function countCommentsAgain(artifact: ArtifactRecord): void {
  const key = commentsKeyOf(artifact)
  const known = counts.get().get(key)
  if (known) counts.set(new Map([...counts.get(), [key, { ...known, mtime: -1 }]]))
}
