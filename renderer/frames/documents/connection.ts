import {
  documentPreviewLimits,
  PREVIEW_FRAME_NAME,
  PREVIEW_TOKEN_NAME,
  type FrameLook,
  type PreviewLimits,
  type PreviewType,
  type RenderSummary,
} from '../../../shared/document-preview'
import { isRecord } from '../../../shared/json'
import { speakAs } from './language'
import { Refusal } from './refusal'

/** What a renderer has besides the file: the frame reaches nothing by itself. */
export interface PreviewHost {
  readonly limits: PreviewLimits
  /** To be called at least every few seconds: the page gives up on a frame that falls silent. */
  progress(done: number, total: number | null): void
  /** A data file of the renderer. Null if there is none of that name. */
  asset(name: string): Promise<Uint8Array<ArrayBuffer> | null>
  /** Draws what came into view later, under the page's eyes. */
  draw<Result>(job: () => Promise<Result>): Promise<Result>
}

type Render = (
  file: Uint8Array<ArrayBuffer>,
  host: PreviewHost,
) => Promise<Omit<RenderSummary, 'type'>>

function wearLook({ scheme, properties, ...words }: FrameLook): void {
  speakAs(words)
  const { style } = document.documentElement
  style.colorScheme = scheme
  for (const [name, value] of Object.entries(properties)) style.setProperty(name, value)
}

/** The app's face for words. Texts are measured with it, so it comes before the file. */
async function takeFont(bytes: unknown): Promise<void> {
  if (!(bytes instanceof ArrayBuffer)) return
  const face = new FontFace('Inter Variable', bytes, { weight: '100 900' })
  document.fonts.add(face)
  await face.load().catch(() => {})
}

/** Speaks with the page over the port, which nobody else has. */
function converse(type: PreviewType, port: MessagePort, token: string, render: Render): void {
  const send = (message: object) => port.postMessage({ ...message, token })
  const assets = new Map<number, (bytes: Uint8Array<ArrayBuffer> | null) => void>()
  let lastId = 0
  const host: PreviewHost = {
    limits: documentPreviewLimits({ touch: matchMedia('(pointer: coarse)').matches }),
    progress: (done, total) => send({ type: 'progress', done, total }),
    asset: (name) =>
      new Promise((resolve) => {
        lastId += 1
        assets.set(lastId, resolve)
        send({ type: 'asset-request', requestId: lastId, name })
      }),
    async draw(job) {
      lastId += 1
      const id = lastId
      send({ type: 'draw', id, state: 'start' })
      try {
        return await job()
      } finally {
        send({ type: 'draw', id, state: 'end' })
      }
    },
  }
  let font = Promise.resolve()
  const show = async (bytes: ArrayBuffer) => {
    try {
      await font
      const summary = await render(new Uint8Array(bytes), host)
      send({ type: 'rendered', summary: { type, ...summary } })
    } catch (error) {
      const { code, limit } = error instanceof Refusal ? error : { code: 'internal' }
      send({ type: 'error', code, limit, detail: String(error) })
    }
  }
  port.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    if (!isRecord(data) || data['token'] !== token) return
    const { bytes, requestId } = data
    if (data['type'] === 'document' && bytes instanceof ArrayBuffer) void show(bytes)
    if (data['type'] === 'look') {
      wearLook(data['look'] as FrameLook)
      font = takeFont(data['font'])
    }
    if (data['type'] === 'asset' && typeof requestId === 'number') {
      assets.get(requestId)?.(bytes instanceof Uint8Array ? new Uint8Array(bytes) : null)
      assets.delete(requestId)
    }
  })
  port.start()
}

/** Lets the frame draw and answer before the work goes on. */
export const nextTurn = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/** Tells the page that this frame is ready, and draws the file that it gets then. */
export function servePreview(type: PreviewType, render: Render): void {
  const tag = document.querySelector<HTMLMetaElement>(`meta[name="${PREVIEW_TOKEN_NAME}"]`)
  const token = tag?.content ?? ''
  const takePort = ({ source, data, ports: [port] }: MessageEvent<unknown>) => {
    if (source !== parent || !isRecord(data) || !port) return
    if (data['type'] !== 'port' || data['token'] !== token) return
    removeEventListener('message', takePort)
    converse(type, port, token, render)
  }
  addEventListener('message', takePort)
  parent.postMessage({ source: PREVIEW_FRAME_NAME, type: 'ready', token }, '*')
}
