import { useEffect, useLayoutEffect, useRef } from 'react'
import type { PageMemory } from '../../state/artifacts/page-memory'
import { useThemeVersion } from '../markdown/charts/chart-theme'
import type { PagePort } from './page-port'
import { usePageBeside } from './use-page-beside'
import { usePageMemory } from './use-page-memory'
import { usePageFit } from './use-page-fit'
import './page-frame.css'

export interface PageFrameProps {
  readonly url: string
  /** The page itself, where no frame may fetch it. */
  readonly document?: string
  readonly title: string
  readonly port: PagePort
  /** What people have entered in it. */
  readonly memory?: PageMemory | null
  /** Nobody works in it: it changes nothing of what is kept. */
  readonly isOnlyShown?: boolean
  /** Within a text it only shows itself. Where it has the screen, it may also open windows. */
  readonly isEmbedded?: boolean
  /** It has an origin of its own, and may keep what it needs there. */
  readonly isApp?: boolean
  /** Another page takes its place, and is heard instead. */
  readonly isLeaving?: boolean
  readonly onLoad?: () => void
}

const ALONE = 'allow-scripts allow-popups allow-forms allow-modals'
/** Without forms, a small app would never hear that something was entered. */
const EMBEDDED = 'allow-scripts allow-forms'

/**
 * A page that the agent made, in a frame from which it reaches nothing of the app: it has an origin
 * and a process of its own, and no request of it carries the app's keys.
 */
export function PageFrame(props: PageFrameProps) {
  const beside = usePageBeside(props)
  return <Frame key={beside?.url} {...props} {...beside} />
}

function Frame(props: PageFrameProps) {
  const { url, document, title, port, isEmbedded = false, isApp = false, onLoad } = props
  const frame = useRef<HTMLIFrameElement>(null)
  const name = usePageMemory(frame, props.memory, props.isOnlyShown)
  const themeVersion = useThemeVersion()
  const fit = usePageFit(port, frame, props.isLeaving)
  // Before the page can say anything.
  useLayoutEffect(() => (frame.current ? port.attach(frame.current) : undefined), [port])
  useEffect(() => tellTheme(port), [port, themeVersion])
  return (
    <iframe
      ref={frame}
      name={name}
      className="page-frame"
      src={document === undefined ? url : undefined}
      srcDoc={document}
      title={title}
      // Within a text, the frame is as high as the page.
      style={isEmbedded ? undefined : fit}
      sandbox={isEmbedded ? EMBEDDED : `${isApp ? 'allow-same-origin ' : ''}${ALONE}`}
      onLoad={() => {
        tellTheme(port)
        onLoad?.()
      }}
    />
  )
}

const tellTheme = (port: PagePort): void =>
  port.post({ type: 'theme', mode: document.body.dataset['theme'] === 'dark' ? 'dark' : 'light' })
