/*
 * Shows an image of the project with its name below, or a line of text in its place when there is
 * no address for it or loading it failed. The project and the way to open a file come from a
 * context, the path and the address are worked out from them.
 */
import { memo, useContext, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import { projectFileDownloadUrl } from '../../../api/projects'
import { ImageSourceContext } from '../../../components/chat/contexts'
import { resolveArtifactPath } from '../../../lib/turn/turn-activity'
import type { GeneratedImage } from '../../../lib/turn/types'

/** An image that the agent made, as it lies in the project. */
export const GeneratedImageCard = memo(function GeneratedImageCard(props: {
  readonly image: GeneratedImage
}) {
  const { image } = props
  const { projectName, projectPath, onOpen } = useContext(ImageSourceContext)
  const t = useTexts('chat')
  // Keeps the address that failed rather than a flag: if the image gets another path, the new
  // address differs and is tried, without any reset.
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  const path = resolveArtifactPath(image.path, projectPath)
  // Empty strings are passed over too: a `name` of '' with the path "img/a.png" shows "img/a.png".
  const name = image.name || path || image.path || t('generatedImage.fallbackName')
  // Without a project name or a resolved path there is no address, and the text below is shown
  // without a request.
  const url = projectName && path ? projectFileDownloadUrl(projectName, path) : null
  if (url === null || url === failedUrl) {
    return (
      <p className="made-image-missing" title={image.path}>
        <Icon of="image" size={14} />
        {t('generatedImage.notShown', { name })}
      </p>
    )
  }
  // Sizes that are null become undefined, so React leaves the attributes out.
  const { width, height } = image
  const picture = (
    <img
      src={url}
      alt={image.prompt || t('generatedImage.alt', { name })}
      width={width ?? undefined}
      height={height ?? undefined}
      onError={() => setFailedUrl(url)}
    />
  )
  // The picture becomes a button where the context gives `onOpen`; elsewhere it stands alone.
  return (
    <figure className="made-image">
      {onOpen && path ? (
        <button
          type="button"
          title={t('attachmentThumbnail.open')}
          aria-label={t('attachmentThumbnail.openNamed', { name })}
          onClick={() => onOpen(path)}
        >
          {picture}
        </button>
      ) : (
        picture
      )}
      <figcaption className="cut" title={image.path}>
        {name}
      </figcaption>
    </figure>
  )
})
