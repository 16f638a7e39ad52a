import { useTexts } from '../../../../lib/i18n'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { useAuthenticatedObjectUrl } from '../../../state/auth-files'
import '../viewer.css'

interface ImagePreviewProps {
  readonly url: string
  readonly title: string
}

export function ImagePreview({ url, title }: ImagePreviewProps) {
  const t = useTexts('artifacts')
  const { src, failed } = useAuthenticatedObjectUrl({ url })
  if (failed) return <p className="viewer-failed">{t('body.imageFailed')}</p>
  if (!src) return <PreviewWatermark />
  return (
    <div className="viewer-picture">
      <img src={src} alt={title || t('body.artifactPreview')} />
    </div>
  )
}
