/*
 * Shows an image that the agent made in a frame with a caption, or a line of text if it cannot be
 * drawn. The path is resolved against the project and turned into a download address, from which
 * the hook gives a source for the image. Until that source is there the frame stands empty in its
 * final shape.
 */
import { memo, useContext, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import { projectFileDownloadUrl } from '../../../api/projects'
import { ImageSourceContext } from '../../chat/contexts'
import { useAuthenticatedObjectUrl } from '../../../state/auth-files'
import { resolveArtifactPath } from '../../../lib/turn/turn-activity'
import type { GeneratedImage } from '../../../lib/turn/types'
import './turns.css'

/** An image that the agent made, as it lies in the project. */
export const GeneratedImageCard = memo(function GeneratedImageCard(props: {
  readonly image: GeneratedImage
}) {
  const { image } = props
  const { projectName, projectPath, onOpen } = useContext(ImageSourceContext)
  const t = useTexts('chat')
  const path = resolveArtifactPath(image.path, projectPath)
  // Without a project or a resolved path there is no address to load from.
  const url = projectName && path ? projectFileDownloadUrl(projectName, path) : null
  const { src, failed } = useAuthenticatedObjectUrl({ url })
  // Cut off, or no image at all.
  const [undrawable, setUndrawable] = useState('')
  // Empty strings are skipped as well as missing values, so the caption always has the best name
  // at hand.
  const name = image.name || path || image.path || t('generatedImage.fallbackName')
  // The source that failed is remembered, not just the fact. When another source comes, it no
  // longer matches and the image gets a new try.
  if (failed || (src && src === undrawable)) {
    return (
      <p className="made-image-missing" title={image.path}>
        <Icon of="image" size={14} />
        {t('generatedImage.notShown', { name })}
      </p>
    )
  }
  const { width, height } = image
  // Keeps the room for the image before it loads. 1024 by 1536 gives "1024 / 1536", and the figure
  // is marked as portrait. If either side is missing or zero, no shape is set.
  const ratio = width && height ? `${width} / ${height}` : undefined
  const picture = src ? (
    <img
      src={src}
      alt={image.prompt || t('generatedImage.alt', { name })}
      onError={() => setUndrawable(src)}
    />
  ) : null
  const frame = { aspectRatio: ratio }
  // The frame is a button only when there is a handler, a path to give it and a source to show.
  // Otherwise it is a plain box, so that nothing looks clickable in vain.
  return (
    <figure className="made-image" data-portrait={Boolean(width && height && height > width)}>
      {onOpen && path && src ? (
        <button
          type="button"
          className="made-image-frame"
          style={frame}
          title={t('attachmentThumbnail.open')}
          aria-label={t('attachmentThumbnail.openNamed', { name })}
          onClick={() => onOpen(path)}
        >
          {picture}
        </button>
      ) : (
        <div className="made-image-frame" style={frame}>
          {picture}
        </div>
      )}
      <figcaption className="cut" title={image.path}>
        {name}
      </figcaption>
    </figure>
  )
})
