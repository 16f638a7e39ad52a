/** Finds out how a file can be shown, and reads it. */
import type { PreviewType } from '../../../../shared/document-preview'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { refusalStatus } from '../../api/core'
import { FileLoadError, fetchAuthBlob, fetchAuthResource } from '../../state/auth-files'
import { documentPreviewType } from '../document-preview/preview-type'
import { PreviewError } from '../document-preview/preview-error'
import { readBodyCapped } from '../document-preview/read-body'
import type { ContextFile } from './context-file'

const MOST_TEXT_BYTES = 2 * 1024 * 1024
const IMAGE = /\.(png|jpe?g|gif|webp|bmp|svg|avif)$/i
const PAGE = /\.html?$/i

export type FileContent =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'image'; readonly picture: Blob }
  | { readonly kind: 'page'; readonly url: string }
  | { readonly kind: 'document'; readonly url: string; readonly type: PreviewType }
  /** It can only be shown by another program. */
  | { readonly kind: 'binary' }
  | { readonly kind: 'failed'; readonly message: string }

/** Texts without an ending are the agent's own, and so are Markdown files. */
export const isMarkdown = ({ name }: ContextFile): boolean => name === '' || /\.md$/i.test(name)

export async function loadContent(file: ContextFile, signal: AbortSignal): Promise<FileContent> {
  try {
    return await read(file, signal)
  } catch (error) {
    if (statusOf(error) === 404) return { kind: 'failed', message: file.goneText }
    if (cannotBeText(error)) return { kind: 'binary' }
    const message = sharedTranslator('projects')('contextFileModal.couldNotReadFile')
    return { kind: 'failed', message: messageOf(error) || message }
  }
}

async function read(file: ContextFile, signal: AbortSignal): Promise<FileContent> {
  const { url, name } = file
  if (url && IMAGE.test(name)) return { kind: 'image', picture: await fetchAuthBlob(url, signal) }
  const type = host.supportsDocumentPreview ? documentPreviewType({ path: name }) : null
  if (url && type) return { kind: 'document', url, type }
  if (host.isDesktop && file.mountPage && PAGE.test(name)) {
    const page = await file.mountPage().catch(() => '')
    return page ? { kind: 'page', url: page } : { kind: 'binary' }
  }
  if (file.readText) return { kind: 'text', text: await file.readText() }
  const response = await fetchAuthResource(url ?? '', { signal })
  // Not every picture is called by its kind.
  return response.headers.get('content-type')?.startsWith('image/')
    ? { kind: 'image', picture: await response.blob() }
    : { kind: 'text', text: await readTextCapped(response, signal) }
}

async function readTextCapped(response: Response, signal: AbortSignal): Promise<string> {
  const bytes = await readBodyCapped(response, MOST_TEXT_BYTES, signal)
  // Many binary files are valid text to the letter, but no text has this character.
  const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  if (text.includes('\0')) throw new TypeError('The file is not a text.')
  return text
}

const statusOf = (error: unknown): number =>
  error instanceof FileLoadError ? error.status : refusalStatus(error)

const cannotBeText = (error: unknown): boolean =>
  error instanceof PreviewError ||
  error instanceof TypeError ||
  [413, 415].includes(statusOf(error))
