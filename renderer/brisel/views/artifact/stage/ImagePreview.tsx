import { useTexts } from '../../../../lib/i18n'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { artifactTitle } from '../../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useAuthenticatedObjectUrl } from '../../../state/auth-files'
import { StageFailure } from './StageFailure'
import '../viewer.css'

interface ImagePreviewProps {
  readonly url: string
  readonly artifact: ArtifactRecord
}

export function ImagePreview({ url, artifact }: ImagePreviewProps) {
  const t = useTexts('artifacts')
  const { src, failed } = useAuthenticatedObjectUrl({ url })
  if (failed) return <StageFailure artifact={artifact} reason={t('body.imageFailed')} />
  if (!src) return <PreviewWatermark />
  return (
    <div className="viewer-picture">
      <img src={src} alt={artifactTitle(artifact) || t('body.artifactPreview')} />
    </div>
  )
}
