/*
 * Runs one try at showing a file in an iframe. It waits for the frame's ready message on the
 * window, answers with one end of a new message channel and then the file, and takes the frame's
 * reports over that channel from there on. One timer guards the stretch up to the first result,
 * and a timer for each open draw guards drawing, also after that result. Two flags keep the
 * outcomes apart: settled once the first result is in, finished once the attempt is over, and the
 * first ending wins.
 */
import type { PreviewType, RenderSummary } from '../../../../shared/document-preview'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { isReadyMessage, parseFrameMessage, type FrameMessage } from './frame-messages'
import type { PREVIEW_HOST_LIMITS, PreviewFailure } from './preview-error'
import type { RendererBundle } from './renderers'

const MOST_OPEN_DRAWS = 64

export type FrameLimits = Pick<typeof PREVIEW_HOST_LIMITS, 'readyTimeoutMs' | 'progressTimeoutMs'>

export interface FrameAttempt {
  readonly frame: HTMLIFrameElement
  readonly token: string
  readonly previewType: PreviewType
  readonly bytes: ArrayBuffer
  readonly assets: RendererBundle['assets']
  readonly limits: FrameLimits
  readonly onOpen: (send: (message: object) => void) => void
  readonly onRendered: (summary: RenderSummary) => void
  readonly onFailed: (failure: PreviewFailure) => void
  /** The frame has left its document, which only a script in it can have done. */
  readonly onReloaded: () => void
}

type Timer = ReturnType<typeof setTimeout>

/**
 * Hands a file to a frame over a channel that nobody else has, and watches what becomes of it: the
 * frame must be ready soon, show progress until it has drawn, and finish whatever it draws later.
 * @returns how to end it
 */
export function startFrameAttempt(attempt: FrameAttempt): () => void {
  const { frame, token, limits } = attempt
  // Open draws by id. An undefined timer stands for a draw while the window is hidden: it still
  // counts as open but has no deadline.
  const draws = new Map<number, Timer | undefined>()
  let port: MessagePort | null = null
  let watch: Timer | undefined
  let loads = 0
  let isSettled = false
  let isFinished = false

  // True only for the first call, so a repeated result is dropped. Timers of open draws keep
  // running, since drawing may go on after the first result.
  const settle = () => {
    if (isSettled) return false
    isSettled = true
    clearTimeout(watch)
    return true
  }
  // Settles as well, so that neither a ready message nor a result is taken after the end.
  const finish = () => {
    if (isFinished) return false
    isFinished = true
    settle()
    for (const timer of draws.values()) clearTimeout(timer)
    draws.clear()
    return true
  }
  const fail = (failure: PreviewFailure) => {
    if (finish()) attempt.onFailed(failure)
  }
  const failAfter = (limit: keyof FrameLimits): Timer =>
    setTimeout(() => fail({ code: 'timeout', limit }), limits[limit])
  const watchProgress = () => {
    if (isSettled) return
    clearTimeout(watch)
    watch = failAfter('progressTimeoutMs')
  }
  /** A window that nobody sees draws nothing: its frames get their time when it shows again. */
  const watchDraws = () => {
    // Setting an id that the map already holds adds no entry, so the loop ends with the draws it
    // began with.
    for (const [id, timer] of draws) {
      clearTimeout(timer)
      draws.set(id, isWindowVisible() ? failAfter('progressTimeoutMs') : undefined)
    }
  }

  const send = (message: object) => port?.postMessage({ ...message, token })
  const serveAsset = async (requestId: number, name: string) => {
    const { assets } = attempt
    // An unknown name and a failed load both give null bytes, so the frame gets an answer in
    // either case instead of waiting.
    const bytes = assets?.names.includes(name) ? await assets.load(name).catch(() => null) : null
    send({ type: 'asset', requestId, name, bytes })
  }
  const watchDraw = (id: number, state: 'start' | 'end') => {
    if (isFinished) return
    watchProgress()
    if (state === 'end') {
      if (!draws.has(id)) return
      clearTimeout(draws.get(id))
      draws.delete(id)
      // An end shows that the frame is getting on, so the draws still open start their time
      // afresh. With 1 and 2 open, the end of 1 gives 2 the full limit again.
      watchDraws()
      return
    }
    if (draws.has(id)) return
    // With 64 draws open, a start with a 65th id ends the attempt. A repeated start for an open id
    // has already returned and does not renew that draw's timer.
    if (draws.size >= MOST_OPEN_DRAWS) {
      const detail = 'The preview frame reported more open draws than a renderer runs.'
      fail({ code: 'internal', detail })
      return
    }
    draws.set(id, isWindowVisible() ? failAfter('progressTimeoutMs') : undefined)
  }
  const hear = (message: FrameMessage) => {
    switch (message.type) {
      case 'progress':
        return watchProgress()
      case 'asset-request':
        watchProgress()
        return void serveAsset(message.requestId, message.name)
      case 'draw':
        return watchDraw(message.id, message.state)
      case 'rendered':
        if (settle()) attempt.onRendered(message.summary)
        return
      case 'error':
        // Once the first result is in, an error message is ignored, while a draw that runs out of
        // time still fails the attempt.
        if (!isSettled) fail(message.failure)
    }
  }

  const open = ({ source, data }: MessageEvent<unknown>) => {
    if (port || isSettled || !isReadyMessage(data, token)) return
    // To the frame's own window, whoever has sent the message.
    const { contentWindow } = frame
    if (!contentWindow || source !== contentWindow) return
    clearTimeout(watch)
    watchProgress()
    const channel = new MessageChannel()
    // From here on a second ready message is turned away, so an attempt hands its file over once.
    port = channel.port1
    port.addEventListener('message', (event: MessageEvent<unknown>) => {
      const message = parseFrameMessage(event.data, token)
      if (message) hear(message)
    })
    // A port heard through addEventListener holds its messages back until it is started.
    port.start()
    contentWindow.postMessage({ type: 'port', token }, '*', [channel.port2])
    // Comes before the document is posted, so whatever the callback sends at once reaches the
    // frame ahead of the file.
    attempt.onOpen(send)
    // A frame that has to be built anew gets the file again.
    const bytes = attempt.bytes.slice(0)
    const document = { type: 'document', previewType: attempt.previewType, bytes, token }
    port.postMessage(document, [bytes])
  }
  const countLoad = () => {
    loads += 1
    // The first load is the frame's own document; a second means that it went elsewhere. This
    // count holds only if the attempt starts before that first load.
    if (loads > 1 && finish()) attempt.onReloaded()
  }

  watch = failAfter('readyTimeoutMs')
  window.addEventListener('message', open)
  frame.addEventListener('load', countLoad)
  const stopWatching = onWindowVisibilityChange(watchDraws)
  return () => {
    // Finishing first keeps the ending silent: no timer can report a failure for an attempt that
    // its owner has ended.
    finish()
    window.removeEventListener('message', open)
    frame.removeEventListener('load', countLoad)
    stopWatching()
    port?.close()
  }
}
