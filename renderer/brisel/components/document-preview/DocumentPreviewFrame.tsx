/*
 * Draws a file in a sandboxed iframe and passes on how it went. A token marks one build of the
 * frame: it goes into the document and into the attempt that startFrameAttempt runs. Once the
 * channel opens, the look and the font are sent, and later theme changes go the same way. A frame
 * that loads again is rebuilt once; after a failure the frame is taken away and the caller is
 * told.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import {
  PREVIEW_FRAME_NAME,
  type PreviewType,
  type RenderSummary,
} from '../../../../shared/document-preview'
import { useThemeVersion } from '../markdown/charts/chart-theme'
import { startFrameAttempt, type FrameLimits } from './frame-attempt'
import { buildPreviewSrcdoc, newPreviewToken, previewFramePolicy } from './frame-document'
import { readFrameLook } from './frame-look'
import { PREVIEW_HOST_LIMITS, type PreviewFailure } from './preview-error'
import type { RendererBundle } from './renderers'
import './document-preview.css'

export interface DocumentPreviewFrameProps {
  readonly previewType: PreviewType
  readonly bytes: ArrayBuffer
  readonly bundle: RendererBundle
  /** The app's face for words, for the frame to use. */
  readonly font?: ArrayBuffer | null
  readonly title: string
  readonly limits?: FrameLimits
  readonly onRendered: (summary: RenderSummary) => void
  readonly onError: (failure: PreviewFailure) => void
}

/** Draws a file in a frame that has nothing but the file. */
export function DocumentPreviewFrame(props: DocumentPreviewFrameProps) {
  const { previewType, bytes, bundle, font = null, title, limits = PREVIEW_HOST_LIMITS } = props
  const frame = useRef<HTMLIFrameElement>(null)
  // Empty until the channel opens, so a theme change before that sends nothing; onOpen then sends
  // the look of that moment.
  const send = useRef<((message: object) => void) | null>(null)
  const [{ token, isRebuilt }, setBuild] = useState(() => ({
    token: newPreviewToken(),
    isRebuilt: false,
  }))
  const [isHidden, setHidden] = useState(false)
  // Kept between drawings, because a changed srcDoc makes the iframe load again.
  const document = useMemo(() => {
    const { scriptText, scriptSha256 } = bundle
    return buildPreviewSrcdoc({
      policy: previewFramePolicy(scriptSha256),
      token,
      scriptText,
      scriptSha256,
    })
  }, [bundle, token])

  const onRendered = useEffectEvent(props.onRendered)
  const onFailed = useEffectEvent((failure: PreviewFailure) => {
    setHidden(true)
    props.onError(failure)
  })
  // The first reload gets a new token, and with it a new iframe through its key and a new attempt.
  // The second is taken as a failure, or the frame could be rebuilt without end.
  const onReloaded = useEffectEvent(() => {
    if (!isRebuilt) return setBuild({ token: newPreviewToken(), isRebuilt: true })
    onFailed({ code: 'internal', detail: 'The preview frame loaded again after its rebuild.' })
  })
  const onOpen = useEffectEvent((to: (message: object) => void) => {
    send.current = to
    to({ type: 'look', look: readFrameLook(), font })
  })
  // Before the frame can say that it is ready.
  useLayoutEffect(() => {
    if (!frame.current || isHidden) return
    const attempt = {
      frame: frame.current,
      token,
      previewType,
      bytes,
      assets: bundle.assets,
      limits,
    }
    // The returned function ends the attempt when a dependency changes or the component goes.
    // isHidden is one of them, so a failure ends it too.
    return startFrameAttempt({
      ...attempt,
      onOpen: (to) => onOpen(to),
      onRendered: (summary) => onRendered(summary),
      onFailed: (failure) => onFailed(failure),
      onReloaded: () => onReloaded(),
    })
  }, [token, previewType, bytes, bundle, limits, isHidden])

  const themeVersion = useThemeVersion()
  // Goes without the font, which was sent along with the first look.
  useEffect(() => send.current?.({ type: 'look', look: readFrameLook() }), [themeVersion])

  if (isHidden) return null
  return (
    <iframe
      key={token}
      ref={frame}
      className="document-preview-frame"
      title={title}
      name={PREVIEW_FRAME_NAME}
      sandbox="allow-scripts"
      srcDoc={document}
    />
  )
}
