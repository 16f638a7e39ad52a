import { host } from '../../../platform/host'
import { inlinePreviewAssets } from '../../lib/artifacts/inline-assets'
import { fetchAuthResource } from '../auth-files'

/**
 * A version of a page with the pictures, styles and scripts that lie beside it, for a frame that has
 * no address of its own. Where they cannot be had, the page stays as it is.
 * @param draftUrl of the page
 */
export async function inlineDraftAssets(html: string, draftUrl: string): Promise<string> {
  const base = URL.canParse(draftUrl, host.getApiOrigin())
    ? new URL(draftUrl, host.getApiOrigin())
    : null
  // Another server does not get this page's credentials.
  if (!base || base.origin !== new URL(host.getApiOrigin(), location.href).origin) return html
  const folder = new URL('.', base)
  const fetchAsset = (path: string, until: AbortSignal) =>
    fetchAuthResource(new URL(path.split('/').map(encodeURIComponent).join('/'), folder).href, {
      signal: until,
    })
  const file = decodeURIComponent(base.pathname.split('/').at(-1) ?? '')
  try {
    return await inlinePreviewAssets(html, file, fetchAsset, { baseUrl: base.href })
  } catch {
    return html
  }
}
