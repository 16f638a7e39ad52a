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
const scripts = import.meta.glob<string>('../../../../dist/frames/*.js', {
  query: '?raw',
  import: 'default',
})

function rendererOf(
  type: PreviewType,
  loadAssets: PreviewRenderer['loadAssets'] = null,
): readonly PreviewRenderer[] {
  const scriptSha256 = digests[`../../../../dist/frames/${type}.sha256`]
  const loadScript = scripts[`../../../../dist/frames/${type}.js`]
  return scriptSha256 && loadScript ? [{ type, scriptSha256, loadScript, loadAssets }] : []
}

export const DOCUMENT_PREVIEW_RENDERERS: readonly PreviewRenderer[] = [
  ...rendererOf('docx'),
  ...rendererOf('pdf', async () => (await import('./pdf-assets')).assetProvider()),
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
