import { useContext, useEffect, useState, type ComponentProps } from 'react'
import { AnswerContext, type LoadImage } from './answer-context'
import './markdown.css'

type ImageProps = Pick<ComponentProps<'img'>, 'src' | 'alt' | 'title'>

export function MarkdownImage({ src, alt, title }: ImageProps) {
  const { showsImages, loadImage } = useContext(AnswerContext)
  if (!showsImages) return null
  if (!loadImage || !src || /^https?:\/\//i.test(src)) return <Picture {...{ src, alt, title }} />
  return <LoadedImage {...{ src, alt, title, loadImage }} />
}

/** A picture that cannot be shown leaves its description. */
function Picture({ src, alt, title }: ImageProps) {
  const [missing, setMissing] = useState<string>()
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

type Loaded = { readonly source: string; readonly url: string | null }

function LoadedImage({ src, alt, title, loadImage }: LoadedImageProps) {
  const [loaded, setLoaded] = useState<Loaded | null>(null)
  useEffect(() => {
    let url: string | null = null
    let isCurrent = true
    const show = (blob: Blob | null): void => {
      if (!isCurrent) return
      url = blob && URL.createObjectURL(blob)
      setLoaded({ source: src, url })
    }
    Promise.resolve(loadImage(src)).then(
      (blob) => show(blob ?? null),
      () => show(null),
    )
    return () => {
      isCurrent = false
      if (url) URL.revokeObjectURL(url)
    }
  }, [src, loadImage])

  if (loaded?.source !== src) return null
  return <Picture src={loaded.url ?? undefined} alt={alt} title={title} />
}
