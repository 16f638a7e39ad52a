import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useObjectUrl } from '../../../lib/use-object-url'
import type { CommentImageRef } from '../../lib/comments/images'
import './comments.css'

interface CommentImagesProps {
  readonly images: readonly CommentImageRef[]
  readonly loadImage: (id: string) => Promise<Blob>
}

export const CommentImages = ({ images, loadImage }: CommentImagesProps) =>
  images.length > 0 && (
    <div className="comment-images">
      {images.map((image) => (
        <CommentImage key={image.id} image={image} loadImage={loadImage} />
      ))}
    </div>
  )

interface CommentImageProps extends Pick<CommentImagesProps, 'loadImage'> {
  readonly image: CommentImageRef
}

/** Small until it is pressed. */
function CommentImage({ image: { id, name }, loadImage }: CommentImageProps) {
  const t = useTexts('artifacts')
  const url = useObjectUrl(id, loadImage)
  const [isLarge, setIsLarge] = useState(false)
  if (url === null) return <span className="comment-note">{t('imageAttachments.unavailable')}</span>
  if (url === undefined) return <span className="comment-image" aria-hidden="true" />
  return (
    <button
      type="button"
      className="comment-image"
      aria-pressed={isLarge}
      title={t(isLarge ? 'imageAttachments.shrink' : 'imageAttachments.enlarge')}
      onClick={(event) => {
        event.stopPropagation()
        setIsLarge(!isLarge)
      }}
    >
      <img src={url} alt={name || t('imageAttachments.image')} />
    </button>
  )
}
