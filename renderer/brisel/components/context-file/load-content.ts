/** Finds out how a file can be shown, and reads it. */
import type { PreviewType } from '../../../../shared/document-preview'
import { decodeText } from '../../../../shared/text/plain-text'
import { isRtf, rtfText } from '../../../../shared/text/rtf'
import { serverUiLocale, sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { refusalStatus } from '../../api/core'
import {
  FileLoadError,
  downloadAuthResource,
  fetchAuthBlob,
  fetchAuthResource,
  fileNameFromPath,
} from '../../state/auth-files'
import { documentPreviewType } from '../document-preview/preview-type'
import { PreviewError } from '../document-preview/preview-error'
import { readBodyCapped } from '../document-preview/read-body'
import type { ContextFile } from './context-file'

const MIB = 1024 * 1024
/**
 * The limit for texts that are read from a url, 2,097,152 bytes. What readText returns is not
 * measured against it.
 */
const MOST_TEXT_BYTES = 2 * MIB
const IMAGE = /\.(png|jpe?g|gif|webp|bmp|svg|avif)$/i
const PAGE = /\.html?$/i

export type FileContent =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'image'; readonly picture: Blob }
  | { readonly kind: 'page'; readonly url: string }
  | { readonly kind: 'document'; readonly url: string; readonly type: PreviewType }
  /** It can only be shown by another program. A hosted page has saved it for that. */
  | { readonly kind: 'binary'; readonly isSaved?: boolean }
  | { readonly kind: 'failed'; readonly message: string }

/** Texts without an ending are the agent's own, and so are Markdown files. */
export const isMarkdown = ({ name }: ContextFile): boolean => name === '' || /\.md$/i.test(name)

/**
 * Failures of read become content as well, so the caller has something to show. The order of the
 * checks matters: a 404 is told with goneText before cannotBeText is asked, and what neither
 * explains ends as a failed message with a translated fallback.
 */
export async function loadContent(file: ContextFile, signal: AbortSignal): Promise<FileContent> {
  try {
    return await read(file, signal)
  } catch (error) {
    if (statusOf(error) === 404) return { kind: 'failed', message: file.goneText }
    if (cannotBeText(error)) return { kind: 'binary', isSaved: await saveAtOnce(file, signal) }
    const message = sharedTranslator('projects')('contextFileModal.couldNotReadFile')
    return { kind: 'failed', message: messageOf(error, message) }
  }
}

/**
 * The name decides first, and the response is looked at only when the name settles nothing. The
 * first match wins: notes.png with a url is a picture even if the file also has readText.
 */
async function read(file: ContextFile, signal: AbortSignal): Promise<FileContent> {
  const { url, name } = file
  if (url && IMAGE.test(name)) return { kind: 'image', picture: await fetchAuthBlob(url, signal) }
  // Null where the host has no document preview, so the file goes on to the ways below instead of
  // failing.
  const type = host.supportsDocumentPreview ? documentPreviewType({ path: name }) : null
  if (url && type) return { kind: 'document', url, type }
  if (file.mountPage && PAGE.test(name)) {
    // A page that cannot be mounted is no error here: the rejection becomes an empty address, and
    // the file ends as binary.
    const page = await file.mountPage().catch(() => '')
    return page
      ? { kind: 'page', url: page }
      : { kind: 'binary', isSaved: await saveAtOnce(file, signal) }
  }
  if (file.readText) {
    const text = await file.readText()
    // Nobody reads a letter by its codes, and its words alone could not be saved.
    return isRtf(new TextEncoder().encode(text.slice(0, 5)))
      ? { kind: 'binary' }
      : { kind: 'text', text }
  }
  const response = await fetchAuthResource(url ?? '', { signal })
  // Not every picture is called by its kind.
  return response.headers.get('content-type')?.startsWith('image/')
    ? { kind: 'image', picture: await response.blob() }
    : { kind: 'text', text: await readTextCapped(response, signal) }
}

/** There is no other program that a hosted page could open. */
const saveAtOnce = async ({ url, name }: ContextFile, signal: AbortSignal): Promise<boolean> =>
  url !== undefined &&
  host.isWeb &&
  !host.isMobileShell &&
  !signal.aborted &&
  downloadAuthResource(url, fileNameFromPath(name)).catch(() => false)

async function readTextCapped(response: Response, signal: AbortSignal): Promise<string> {
  const bytes = await readBodyCapped(response, MOST_TEXT_BYTES, signal)
  const written = new Uint8Array(bytes)
  // Must come before decoding: RTF is itself written in plain characters, so it could pass as a
  // text with all its markup showing.
  if (isRtf(written)) return letterText(written)
  const text = decodeText(written, serverUiLocale())
  // The type of this error matters, not its words: cannotBeText accepts a TypeError, and
  // loadContent then answers binary.
  if (text === null) throw new TypeError('The file is not a text.')
  return text
}

/** A letter's head stands above its text, and its notes stand below. */
function letterText(written: Uint8Array): string {
  const { text, edges } = rtfText(written)
  const isHead = ({ label }: (typeof edges)[number]) => label === 'Header'
  const [heads, others] = [edges.filter(isHead), edges.filter((edge) => !isHead(edge))]
  const parts = [...heads.map((edge) => edge.text), text, ...others.map((edge) => edge.text)]
  // Parts are trimmed before they are compared, and a repeated one keeps its first place. Header
  // 'A ', text 'B' and footer 'A' give 'A', a blank line and 'B'.
  return [...new Set(parts.map((part) => part.trim()))].filter(Boolean).join('\n\n')
}

const statusOf = (error: unknown): number =>
  error instanceof FileLoadError ? error.status : refusalStatus(error)

/**
 * Preview and type errors count whatever their status. Of the HTTP refusals, 413 (too large) and
 * 415 (unsupported type) mean the same here; others stay failures with a message.
 */
const cannotBeText = (error: unknown): boolean =>
  error instanceof PreviewError ||
  error instanceof TypeError ||
  [413, 415].includes(statusOf(error))
