import { useEffect, useState } from 'react'
import { onAnswer } from '../../../../lib/on-answer'
import type { Revision } from '../../../api/artifact-workspace'
import { pageWork } from '../../../components/artifact/page-work'
import { comparisonNavigator } from '../../../lib/artifacts/comparison-navigator'
import { loadStorageScript } from '../../../lib/artifacts/storage-script'
import { lineDiff, type LineDiff } from '../../../lib/artifacts/line-diff'
import { inlineDraftAssets } from '../../../state/artifacts/inline-draft'
import type { PageComparison } from '../../../lib/artifacts/page-comparison'

export interface Compared {
  readonly lines: LineDiff
  /** Null for files that are no pages. */
  readonly pages: PageComparison | null
  /** A word that only this comparison and its frames know. */
  readonly token: string
}

/** Which change is shown, and how many steps led there: the same one again is shown anew. */
export interface ChangePlace {
  readonly index: number
  readonly steps: number
}

const isPage = ({ path = '' }: Revision): boolean => /\.html?$/i.test(path)

async function compare(before: Revision, after: Revision, draftUrl: string): Promise<Compared> {
  const [old = '', now = ''] = [before.content, after.content]
  const token = crypto.randomUUID()
  const script = `${await loadStorageScript()};${comparisonNavigator(token)}`
  const [lines, pages] = await Promise.all([
    pageWork('lineDiff', old, now),
    isPage(after) ? pageWork('comparePages', old, now, { script }) : null,
  ])
  if (!pages) return { lines, pages, token }
  const [oldPage, newPage] = await Promise.all(
    [pages.before, pages.after].map((page) => inlineDraftAssets(page, draftUrl)),
  )
  return { lines, pages: { ...pages, before: oldPage ?? '', after: newPage ?? '' }, token }
}

/** Null until it is known how two versions differ. */
export function useCompared(before: Revision, after: Revision, draftUrl: string): Compared | null {
  const [compared, setCompared] = useState<Compared | null>(null)
  useEffect(
    () =>
      onAnswer(compare(before, after, draftUrl), setCompared, () => {
        // Without help from aside: the lines alone, which are soon compared.
        const lines = lineDiff(before.content ?? '', after.content ?? '')
        setCompared({ lines, pages: null, token: '' })
      }),
    [before, after, draftUrl],
  )
  return compared
}
