import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { lastPart } from '../../../lib/last-part'
import { createStore, type Store } from '../../../lib/store'
import { readArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { useOrgMode } from '../../lib/feature-flags'
import { createPublishController, type PublishController } from '../../state/publishing/controller'
import { createPublishStats, type StatsController } from '../../state/publishing/stats'

/** Edits come in rows, and the server publishes them once they rest. */
const SETTLED_MS = 1200

/** The page that others see of a document: it lies beside the document's own file. */
function docPageArtifact(card: JsonRecord): ArtifactRecord | null {
  const page = textOf(card['htmlPath'])
  if (page === '') return null
  const name = encodeURIComponent(lastPart(page))
  return readArtifact({
    ...card,
    folder: undefined,
    canonicalPath: undefined,
    path: page,
    file_path: page,
    ext: '.html',
    serveUrl: textOf(card['serveUrl']).replace(/[^/]*$/, name),
  })
}

export interface DocPublication {
  readonly controller: PublishController
  readonly stats: StatsController
  readonly isOpen: Store<boolean>
}

const NEVER = () => () => undefined

/** The publication of a document, and the address under which others see it. */
export function useDocPublication(
  card: JsonRecord | null,
  rev: number | undefined,
  asksToShare = false,
) {
  const path = textOf(card?.['htmlPath'])
  const isOrg = useOrgMode()
  const publication = useMemo<DocPublication | null>(() => {
    const page = card && docPageArtifact(card)
    if (!page) return null
    return {
      controller: createPublishController(page, 'doc'),
      stats: createPublishStats(page),
      isOpen: createStore(asksToShare),
    }
    // The card says other things with each edit, but means the same page.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [path])
  const controller = publication?.controller
  useEffect(() => controller?.begin(), [controller])
  const publishedUrl = useSyncExternalStore(
    controller?.state.subscribe ?? NEVER,
    () => controller?.state.get().publishedUrl ?? '',
  )
  useEffect(() => {
    if (!controller || !publishedUrl || isOrg) return undefined
    const timer = setTimeout(() => void controller.refresh(), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [controller, publishedUrl, isOrg, rev])
  return { publication, publishedUrl }
}
