import { useEffect, useRef, useState } from 'react'
import { useArtifactPreview } from './artifact-preview'
import { PageFrame } from './PageFrame'

const LEAST_HEIGHT = 160
const MOST_HEIGHT = 640
/** A page runs while it is no further than this from the screen. */
const NEAR = '600px'

function useIsNear() {
  const box = useRef<HTMLDivElement>(null)
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === 'undefined')
  useEffect(() => {
    if (!box.current || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver(
      ([entry]) => setIsNear(entry?.isIntersecting ?? false),
      { root: box.current.closest('[data-scroll]'), rootMargin: `${NEAR} 0px` },
    )
    observer.observe(box.current)
    return () => observer.disconnect()
  }, [])
  return [box, isNear] as const
}

interface InlineArtifactPreviewProps {
  readonly path: string
  readonly title: string
}

/** A small app of the agent, at work within the conversation. */
export function InlineArtifactPreview({ path, title }: InlineArtifactPreviewProps) {
  const [box, isNear] = useIsNear()
  const [height, setHeight] = useState(LEAST_HEIGHT)
  const preview = useArtifactPreview(path)
  const fit = (wanted: number) =>
    setHeight(Math.min(MOST_HEIGHT, Math.max(LEAST_HEIGHT, Math.ceil(wanted))))
  return (
    <div
      ref={box}
      className="artifact-inline-preview"
      data-testid="artifact-inline-preview"
      style={{ height }}
    >
      {preview.kind === 'page' && isNear && (
        <PageFrame url={preview.url} title={title} onHeight={fit} />
      )}
      {preview.kind === 'failed' && <p role="alert">{preview.reason}</p>}
    </div>
  )
}
