import type { PreviewType } from '../../../../shared/document-preview'
import type { AssetProvider } from './pdf-assets'

interface PreviewRenderer {
  readonly type: PreviewType
  /** Of the script's text. The frame runs no other. */
  readonly scriptSha256: string
  readonly loadScript: () => Promise<string>
  readonly loadAssets: (() => Promise<AssetProvider>) | null
}

/** What a frame needs to show files of one type. */
export interface RendererBundle {
  readonly scriptText: string
  readonly scriptSha256: string
  readonly assets: AssetProvider | null
}

/** The build makes them before the page. */
const digests = import.meta.glob<string>('../../../../dist/frames/*.sha256', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/** Read as texts: as modules they would be parsed once more than the frame does. */
const scripts = import.meta.glob<string>('../../../../dist/frames/*.js', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

async function readScript(address: string): Promise<string> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${response.status} for ${address}`)
  return response.text()
}

function rendererOf(
  type: PreviewType,
  loadAssets: PreviewRenderer['loadAssets'] = null,
  script: string = type,
): readonly PreviewRenderer[] {
  const scriptSha256 = digests[`../../../../dist/frames/${script}.sha256`]
  const address = scripts[`../../../../dist/frames/${script}.js`]
  if (!scriptSha256 || !address) return []
  return [{ type, scriptSha256, loadScript: () => readScript(address), loadAssets }]
}

const loadPdfAssets = async () => (await import('./pdf-assets')).assetProvider()

export const DOCUMENT_PREVIEW_RENDERERS: readonly PreviewRenderer[] = [
  ...rendererOf('docx'),
  ...rendererOf('pdf', loadPdfAssets),
  ...rendererOf('pptx'),
  ...rendererOf('xlsx'),
]

export async function loadPreviewRenderer(
  renderers: readonly PreviewRenderer[],
  type: PreviewType,
): Promise<RendererBundle | null> {
  const renderer = renderers.find((each) => each.type === type)
  if (!renderer) return null
  const { scriptSha256, loadScript, loadAssets } = renderer
  const [scriptText, assets] = await Promise.all([loadScript(), loadAssets?.() ?? null])
  return { scriptText, scriptSha256, assets }
}

const JPEG_2000_RENDERER = rendererOf('pdf', loadPdfAssets, 'pdf_jpeg2000')

/** Some scans hold pictures that only a larger renderer draws. What a picture is stands in plain. */
export async function fitRenderer(
  bundle: RendererBundle | null,
  type: PreviewType,
  bytes: ArrayBuffer,
): Promise<RendererBundle | null> {
  const isScan = type === 'pdf' && new TextDecoder('latin1').decode(bytes).includes('/JPXDecode')
  return isScan ? loadPreviewRenderer(JPEG_2000_RENDERER, type) : bundle
}
