/*
 * Draws an image of an answer, or nothing where the settings show no images. Web addresses go
 * straight to the picture; others first pass through the loader, if there is one.
 */
import { useContext, useState, type ComponentProps } from 'react'
import { useObjectUrl } from '../../../lib/use-object-url'
import { AnswerContext, type LoadImage } from './answer-context'
import './markdown.css'

type ImageProps = Pick<ComponentProps<'img'>, 'src' | 'alt' | 'title'>

export function MarkdownImage({ src, alt, title }: ImageProps) {
  const { showsImages, loadImage } = useContext(AnswerContext)
  if (!showsImages) return null
  // Without a loader, even an address that is not on the web is tried as it stands.
  if (!loadImage || !src || /^https?:\/\//i.test(src)) return <Picture {...{ src, alt, title }} />
  return <LoadedImage {...{ src, alt, title, loadImage }} />
}

/** A picture that cannot be shown leaves its description. */
function Picture({ src, alt, title }: ImageProps) {
  const [missing, setMissing] = useState<string>()
  // Keeps the address that failed, not a flag, so a new `src` gets its own try.
  if (src !== undefined && src !== missing)
    return <img src={src} alt={alt} title={title} onError={() => setMissing(src)} />
  if (!alt) return null
  return (
    // There is no picture to put an `img` around.
    // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
    <em className="markdown-missing-image" role="img" aria-label={alt} title={title}>
      {alt}
    </em>
  )
}

interface LoadedImageProps extends ImageProps {
  readonly src: string
  readonly loadImage: LoadImage
}

function LoadedImage({ src, alt, title, loadImage }: LoadedImageProps) {
  const url = useObjectUrl(src, loadImage)
  // While the URL is undefined nothing is drawn; null becomes a missing `src`, which brings up the
  // description.
  return url === undefined ? null : <Picture src={url ?? undefined} alt={alt} title={title} />
}
