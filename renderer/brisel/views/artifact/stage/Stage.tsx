import { useEffect } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { useArtifactPreview } from '../../../components/artifact/artifact-preview'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { DocumentPreview } from '../../../components/document-preview/DocumentPreview'
import { artifactTitle } from '../../../lib/artifacts/artifact-files'
import {
  isHtmlArtifact,
  isLiveApp,
  type ArtifactRecord,
} from '../../../lib/artifacts/artifact-kinds'
import { useLiveAppsEnabled } from '../../../lib/feature-flags'
import { fetchAuthResource } from '../../../state/auth-files'
import { offerForChecks } from '../../../state/data/page-checks'
import { useArtifactActions } from '../actions'
import { useSession } from '../session'
import { CommentsToolbar } from '../review/CommentsLayer'
import { PageCanvas } from '../edit/PageCanvas'
import { SourceEditor } from '../edit/SourceEditor'
import { ImagePreview } from './ImagePreview'
import { LiveApp } from './LiveApp'
import { PagePreview } from './PagePreview'
import { StageFailure } from './StageFailure'
import { TextPreview } from './TextPreview'
import '../viewer.css'

interface StageProps {
  readonly artifact: ArtifactRecord
}

/** The artifact itself, or what it is written in. */
export function Stage({ artifact, isEditing }: StageProps & { readonly isEditing: boolean }) {
  const { loading, layers } = useSession()
  const hasComments = useStore(layers.shown) === 'comments' && isHtmlArtifact(artifact)
  const isRunning = useLiveAppsEnabled() && isLiveApp(artifact)
  const version = `${artifact.mtime ?? 0}.${useStore(loading.count)}`
  const { slug } = artifact
  // The agent would wait in vain for a page that has left the screen: its session lasts longer.
  useEffect(() => (slug ? offerForChecks(slug, loading.check) : undefined), [slug, loading])
  return (
    <div className="artifact-review-stage">
      <div className="stage-shown" inert={isEditing}>
        {isRunning ? (
          <LiveApp artifact={artifact} />
        ) : (
          <Preview artifact={artifact} version={version} />
        )}
      </div>
      {isEditing && <Editor />}
      {hasComments && <CommentsToolbar />}
    </div>
  )
}

/** A page is written in as it is read; all else, and who wants to, in its source. */
function Editor() {
  const { workspace, layers } = useSession()
  const { source } = useStore(workspace.state)
  const isByLine = useStore(layers.isSourceShown) || !/\.html?$/i.test(source?.path ?? '')
  return (
    <>
      {!isByLine && <PageCanvas />}
      {isByLine && <SourceEditor />}
    </>
  )
}

function Preview({ artifact, version }: StageProps & { readonly version: string }) {
  const t = useTexts('artifacts')
  const { failure } = useSession()
  const preview = useArtifactPreview(artifact, { version, hasComments: true })
  const { download, openOutside } = useArtifactActions(artifact)
  const title = artifactTitle(artifact)
  switch (preview.kind) {
    case 'loading':
      return <PreviewWatermark />
    case 'failed':
      return <StageFailure artifact={artifact} reason={preview.reason} />
    case 'page':
      return <PagePreview {...preview} artifact={artifact} title={title} />
    case 'image':
      return <ImagePreview url={preview.url} artifact={artifact} />
    case 'markdown':
    case 'plain':
      return <TextPreview artifact={artifact} preview={preview} />
    case 'document':
      return (
        <DocumentPreview
          key={version}
          source={preview}
          fetchFile={(url, signal) => fetchAuthResource(url, { signal })}
          onLoadError={(error) =>
            failure.set(error instanceof Error ? error.message : t('viewer.loadFileFailed'))
          }
          download={download ?? (() => Promise.resolve(false))}
          openInDefaultApp={openOutside ?? (() => {})}
        />
      )
  }
}
