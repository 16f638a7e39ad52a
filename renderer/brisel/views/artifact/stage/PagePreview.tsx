import { useEffect, useEffectEvent, useState } from 'react'
import { asText } from '../../../../../shared/json'
import { PageFrame } from '../../../components/artifact/PageFrame'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { useInlineState } from '../../../components/artifact/use-inline-state'
import type { PageMemory } from '../../../state/artifacts/page-memory'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { fileNameFromPath, saveBlobAs } from '../../../state/auth-files'
import { closeArtifact } from '../../../state/artifacts/opened'
import { useSession } from '../session'

interface PagePreviewProps {
  readonly artifact: ArtifactRecord
  /** With another version of the page it is another address. */
  readonly url: string
  /** The page itself, where no frame may fetch it. */
  readonly document?: string
  readonly memory?: PageMemory | null
  readonly title: string
  /** After this its address leads nowhere. */
  readonly lastsMs?: number
  readonly isApp?: boolean
}

/** A page that never ends loading is shown all the same. */
const PATIENCE_MS = 4000

/** The page that is shown stays until the next one can be seen, so that no change flashes. */
export function PagePreview(props: PagePreviewProps) {
  const { artifact, url, document, memory, title, lastsMs, isApp } = props
  const { page, loading, taskId } = useSession()
  useInlineState(artifact, page, taskId, closeArtifact)
  const [shown, setShown] = useState<Pick<PagePreviewProps, 'url' | 'document'> | null>(null)
  const reveal = useEffectEvent((which: string) => which === url && setShown({ url, document }))
  useEffect(() => {
    loading.noteBegin()
    const timer = setTimeout(reveal, PATIENCE_MS, url)
    // It tells its size as soon as its text is there, long before its last picture. Then its reader is
    // led back to their place.
    const end = page.listen(({ type }) => {
      if (type === 'size') void loading.reader.whenRestored().then(() => reveal(url))
    })
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [page, loading, url])
  useEffect(
    () =>
      page.listen(({ type, name, file }) => {
        if (type !== 'save' || !(file instanceof Blob)) return
        saveBlobAs(file, fileNameFromPath(asText(name)))
      }),
    [page],
  )
  useEffect(() => {
    loading.isExpired.set(false)
    if (lastsMs === undefined) return undefined
    const timer = setTimeout(loading.isExpired.set, lastsMs, true)
    return () => clearTimeout(timer)
  }, [loading, url, lastsMs])
  return (
    <>
      {shown && shown.url !== url && (
        <PageFrame key={shown.url} {...shown} memory={memory} title={title} port={page} isLeaving />
      )}
      <PageFrame
        key={url}
        url={url}
        document={document}
        memory={memory}
        isApp={isApp}
        title={title}
        port={page}
        onLoad={() => {
          loading.noteLoaded()
          // It runs without our script, which would tell when it can be seen.
          if (isApp) setShown({ url, document })
        }}
      />
      {!shown && <PreviewWatermark />}
    </>
  )
}
