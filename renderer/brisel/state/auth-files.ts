/** Files of the local server, which only requests with the API's credentials get. */
import { sharedTranslator } from '../../lib/i18n'
import { lastPart } from '../../lib/last-part'
import { useObjectUrl } from '../../lib/use-object-url'
import { host } from '../../platform/host'
import { authFetch } from '../api/core'
import { notify } from './store/toasts'

/** Phones ask first whether the file is to be saved, and read it only then. */
const URL_LIFETIME_MS = 60_000

/**
 * A hosted page sends a person's token along: it may go to the API alone, wherever a link in an
 * answer points.
 */
export function assertApiFileUrl(url: string, { isWeb, getApiOrigin } = host): void {
  if (!isWeb) return
  const base = new URL(getApiOrigin(), location.href)
  if (!URL.canParse(url, base)) {
    throw new Error('Refusing to send browser credentials to an invalid file URL')
  }
  const { origin, pathname } = new URL(url, base)
  if (origin !== base.origin || !`${pathname}/`.startsWith('/api/v1/')) {
    throw new Error('Refusing to send browser credentials outside the Brisel API')
  }
}

export class FileLoadError extends Error {
  constructor(readonly status: number) {
    const text = sharedTranslator('projects')
    super(
      status
        ? text('messages.authenticatedResource.loadFailedStatus', { status })
        : text('messages.authenticatedResource.loadFailed'),
    )
  }
}

export async function fetchAuthResource(
  url: string,
  { signal }: { readonly signal?: AbortSignal } = {},
): Promise<Response> {
  assertApiFileUrl(url)
  const response = await authFetch(url, { signal })
  if (!response.ok) throw new FileLoadError(response.status)
  return response
}

export const fetchAuthBlob = async (url: string, signal?: AbortSignal): Promise<Blob> =>
  (await fetchAuthResource(url, { signal })).blob()

export const fileNameFromPath = (path: string, fallback = 'download'): string =>
  lastPart(path) || fallback

/** The name that an answer gives its file. It never leads into a folder. */
export function filenameFromContentDisposition(
  header: string | null | undefined,
  fallback = 'download',
): string {
  const encoded = /;\s*filename\*\s*=\s*utf-8'[^']*'([^;\s]+)/i.exec(header ?? '')?.[1]
  const [, quoted, bare] =
    /;\s*filename\s*=\s*(?:"((?:\\.|[^"\\])*)"|([^;]*))/i.exec(header ?? '') ?? []
  const plain = quoted?.replace(/\\(.)/g, '$1') ?? bare?.trim() ?? ''
  return lastPart(decoded(encoded)) || lastPart(plain) || fallback
}

function decoded(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}

export const mobileDownloadMessage = (): string => sharedTranslator('artifacts')('mobileDownload')

/** The phone app has no place for files. Whoever asks for one hears of a way. */
function canSave(): boolean {
  if (host.isMobileShell) notify({ type: 'info', title: mobileDownloadMessage() })
  return !host.isMobileShell
}

/** These answer whether the file is on its way to the person's folder. */
export function saveUrlAs(url: string, name = 'download'): boolean {
  if (!canSave()) return false
  const link = document.createElement('a')
  link.href = url
  link.download = name
  document.body.append(link)
  link.click()
  link.remove()
  return true
}

export function saveBlobAs(blob: Blob, name?: string): boolean {
  const url = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(url), URL_LIFETIME_MS)
  return saveUrlAs(url, name)
}

export const downloadAuthResource = async (url: string, name?: string): Promise<boolean> =>
  canSave() && saveBlobAs(await fetchAuthBlob(url), name)

const VIEWABLE =
  /^(image\/(avif|bmp|gif|jpeg|png|webp)|(audio|video)\/.+|application\/(pdf|json)|text\/(csv|plain))$/

/** Whether a browser shows it. An SVG can run scripts, so it is saved instead. */
export const isViewable = ({ type }: Blob): boolean =>
  VIEWABLE.test(type.split(';', 1)[0]?.trim().toLowerCase() ?? '')

/** Saves the file; a hosted page shows it in a window of its own, where it can. */
export async function openAuthenticatedFile(
  url: string | null | undefined,
  { filename }: { readonly filename?: string } = {},
): Promise<boolean> {
  if (!url) return false
  if (!host.isWeb || host.isMobileShell) return downloadAuthResource(url, filename)
  // Opened before anything is awaited: later the browser would take it for a pop-up.
  const opened = window.open('about:blank', '_blank')
  if (opened) opened.opener = null
  try {
    const blob = await fetchAuthBlob(url)
    if (!opened || !isViewable(blob)) {
      opened?.close()
      saveBlobAs(blob, filename)
      return true
    }
    const shown = URL.createObjectURL(blob)
    opened.location.href = shown
    setTimeout(() => URL.revokeObjectURL(shown), URL_LIFETIME_MS)
    return true
  } catch (error) {
    opened?.close()
    throw error
  }
}

export interface ObjectUrlSource {
  readonly file?: Blob | null
  readonly url?: string | null
}

interface ObjectUrl {
  readonly src: string | null
  readonly failed: boolean
}

const load = (source: Blob | string | null | undefined, signal: AbortSignal) =>
  typeof source === 'string' && source !== '' ? fetchAuthBlob(source, signal) : source || null

/** An address that an image can show, for a file of this computer or of the server. */
export function useAuthenticatedObjectUrl({ file, url }: ObjectUrlSource): ObjectUrl {
  const source = file ?? url
  const src = useObjectUrl(source, load)
  return { src: src ?? null, failed: !source || src === null }
}
