import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Button } from '../../../../ui'
import type { ArtifactPreview } from '../../../components/artifact/artifact-preview'
import { useDraftImageLoader } from '../../../components/artifact/draft-images'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useArtifactActions } from '../actions'
import { useSession } from '../session'
import { TextComments } from '../review/TextComments'
import '../../../components/document-preview/document-preview.css'
import '../viewer.css'

interface TextPreviewProps {
  readonly artifact: ArtifactRecord
  readonly preview: Extract<ArtifactPreview, { readonly kind: 'markdown' | 'plain' }>
}

export function TextPreview({ artifact, preview }: TextPreviewProps) {
  const t = useTexts('artifacts')
  const { openOutside, download } = useArtifactActions(artifact)
  const { loading } = useSession()
  const version = `${artifact.mtime ?? 0}.${useStore(loading.count)}`
  const loadImage = useDraftImageLoader(artifact.draftUrl, version)
  const { kind, text, note } = preview
  return (
    // A long text scrolls with the keyboard.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
    <div className="viewer-text" tabIndex={0}>
      {note && (
        <div className="document-preview-truncated" role="note">
          <span>{note}</span>
          <Button size="sm" onClick={() => (host.isDesktop ? openOutside?.() : void download?.())}>
            {t(host.isDesktop ? 'body.openFullInOs' : 'body.downloadFull')}
          </Button>
        </div>
      )}
      <TextComments>
        {kind === 'plain' ? (
          <pre className="file-text">{text}</pre>
        ) : (
          <MarkdownContent text={text} enableForms={false} loadImage={loadImage} />
        )}
      </TextComments>
    </div>
  )
}
