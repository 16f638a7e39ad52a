import { useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { isRecord } from '../../../../../shared/json'
import { useThemeVersion } from '../../markdown/charts/chart-theme'

export interface PageFrameProps {
  readonly url: string
  readonly title: string
  /** Hears how high the page's content is. */
  readonly onHeight?: (height: number) => void
}

const MOST_HEIGHT = 100_000

/** A page that the agent made, in a frame from which it reaches nothing of the app. */
export function PageFrame({ url, title, onHeight }: PageFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const themeVersion = useThemeVersion()
  const tellTheme = useCallback(() => {
    const mode = document.body.dataset['theme'] === 'dark' ? 'dark' : 'light'
    // The page has no origin of its own that could be named here.
    const message = { source: 'vekko-preview-parent', type: 'theme', mode }
    frame.current?.contentWindow?.postMessage(message, '*')
  }, [])
  useEffect(tellTheme, [tellTheme, themeVersion])

  const hear = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (source !== frame.current?.contentWindow || !isRecord(data)) return
    const { content } = data
    if (data['source'] !== 'vekko-preview' || data['type'] !== 'size') return
    if (typeof content === 'number' && content > 0 && content <= MOST_HEIGHT) onHeight?.(content)
  })
  useEffect(() => {
    const listen = (event: MessageEvent) => hear(event)
    window.addEventListener('message', listen)
    return () => window.removeEventListener('message', listen)
  }, [])
  return (
    <iframe
      ref={frame}
      className="page-frame"
      src={url}
      title={title}
      sandbox="allow-scripts"
      onLoad={tellTheme}
    />
  )
}
