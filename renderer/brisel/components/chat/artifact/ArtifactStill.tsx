import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useIsNear } from '../../../../lib/page/use-is-near'
import { cx, PixelSprite } from '../../../../ui'
import {
  isInlinePreviewable,
  isLiveApp,
  isTextFile,
  type ArtifactRecord,
} from '../../../lib/artifacts/artifact-kinds'
import { fetchAuthResource, useAuthenticatedObjectUrl } from '../../../state/auth-files'
import { useKnownArtifact } from '../../../state/data/artifacts'
import { useArtifactPreview } from '../../artifact/artifact-preview'
import { useDraftImageLoader } from '../../artifact/draft-images'
import { createPagePort } from '../../artifact/page-port'
import { PageFrame, type PageFrameProps } from '../../artifact/PageFrame'
import { DocumentPreview, type DocumentPreviewProps } from '../../document-preview/DocumentPreview'
import { canPreviewDocument, documentPreviewType } from '../../document-preview/preview-type'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import './artifact-still.css'

/** What a page does when it opens is over by then. */
const MOVES_FOR_MS = 3000
/** Of a text: more has no room. */
const FIRST_LETTERS = 2000

export const hasStill = (artifact: ArtifactRecord): boolean =>
  !isLiveApp(artifact) && (isInlinePreviewable(artifact) || canPreviewDocument(artifact))

interface ArtifactStillProps {
  readonly artifact: ArtifactRecord
  readonly title: string
}

/** What was made, as it looks from a step back. Nothing in it can be pressed. */
export function ArtifactStill(props: ArtifactStillProps) {
  const [box, isNear] = useIsNear<HTMLDivElement>()
  return (
    <div
      ref={box}
      className={cx('artifact-still', isTextFile(props.artifact) && 'is-text')}
      data-type={documentPreviewType(props.artifact) ?? undefined}
      inert
      aria-hidden="true"
    >
      {isNear && <NearStill {...props} />}
    </div>
  )
}

function NearStill({ artifact, title }: ArtifactStillProps) {
  const known = useKnownArtifact(artifact)
  const version = String(known.mtime ?? 0)
  const preview = useArtifactPreview(known, { version })
  const loadImage = useDraftImageLoader(known.draftUrl, version)
  switch (preview.kind) {
    case 'page':
      return <PageStill key={preview.url} {...preview} title={title} />
    case 'image':
      return <ImageStill url={preview.url} />
    case 'document':
      return <DocumentStill source={preview} />
    case 'markdown':
      return (
        <div className="artifact-still-view" data-seen>
          <MarkdownContent
            text={preview.text.slice(0, FIRST_LETTERS)}
            enableForms={false}
            loadImage={loadImage}
          />
        </div>
      )
    case 'plain':
      return (
        <pre className="artifact-still-view" data-seen>
          {preview.text.slice(0, FIRST_LETTERS)}
        </pre>
      )
    case 'failed':
      return <NoStill />
    case 'loading':
      return null
  }
}

type PageStillProps = Pick<PageFrameProps, 'url' | 'document' | 'memory' | 'title'>

function PageStill({ url, document, memory, title }: PageStillProps) {
  const [port] = useState(createPagePort)
  const [isSeen, setSeen] = useState(false)
  useEffect(() => port.listen(({ type }) => type === 'size' && setSeen(true)), [port])
  useEffect(() => {
    if (!isSeen) return undefined
    const timer = setTimeout(port.post, MOVES_FOR_MS, { type: 'still' })
    return () => clearTimeout(timer)
  }, [port, isSeen])
  return (
    <div className="artifact-still-view" data-seen={isSeen || undefined}>
      <PageFrame
        url={url}
        document={document}
        memory={memory}
        title={title}
        port={port}
        isEmbedded
        isOnlyShown
      />
    </div>
  )
}

function NoStill() {
  const t = useTexts('projects')
  return (
    <div className="artifact-no-still">
      <PixelSprite name="wrench" size={36} />
      {t('contextFileModal.couldNotLoadPreview')}
    </div>
  )
}

function ImageStill({ url }: { readonly url: string }) {
  const { src, failed } = useAuthenticatedObjectUrl({ url })
  if (failed) return <NoStill />
  return src ? <img src={src} alt="" /> : null
}

const nothing = (): void => undefined

function DocumentStill({ source }: Pick<DocumentPreviewProps, 'source'>) {
  const [isMissing, setMissing] = useState(false)
  if (isMissing) return <NoStill />
  return (
    <div className="artifact-still-view" data-seen>
      <DocumentPreview
        source={source}
        fetchFile={(url, signal) => fetchAuthResource(url, { signal })}
        onLoadError={() => setMissing(true)}
        download={() => Promise.resolve(false)}
        openInDefaultApp={nothing}
      />
    </div>
  )
}
