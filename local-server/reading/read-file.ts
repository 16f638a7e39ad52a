import { readFile, stat } from 'node:fs/promises'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { orIfMissing } from '../../node/files'
import { readDocumentApart } from './apart'
import { beside, shortened, wholeText } from './document-text'
import type { DocumentText } from './document-text'
import { isPdf } from './documents'
import { decodeText } from '../../shared/plain-text'
import { isRtf, rtfText } from '../../shared/rtf'

/** What can be said of a file in words. */
export type Reading =
  | ({ readonly kind: 'text' } & DocumentText)
  | { readonly kind: 'unreadable' }
  | { readonly kind: 'missing' }

/** About a hundred thousand tokens, which the larger models take. Others are given less of it. */
const MOST_CHARACTERS = 400_000
const MOST_BYTES = 64 * 1024 * 1024

/** A task's files are read again for each of its messages. */
const MOST_KEPT = 20
const kept = new Map<string, Promise<Reading>>()

/** Reads the text of a file by what it holds. Its name may say anything. */
export async function readAsText(path: string, locale: SupportedLocale): Promise<Reading> {
  const info = await orIfMissing(stat(path), null)
  if (!info?.isFile()) return { kind: 'missing' }
  if (info.size > MOST_BYTES) return { kind: 'unreadable' }
  const state = [path, info.mtimeMs, info.size, locale].join(' ')
  const reading = kept.get(state) ?? readWhole(path, locale)
  kept.delete(state)
  kept.set(state, reading)
  const [oldest = ''] = kept.keys()
  if (kept.size > MOST_KEPT) kept.delete(oldest)
  return reading
}

async function readWhole(path: string, locale: SupportedLocale): Promise<Reading> {
  // A damaged file, or one with a password, has no text for us.
  const read = await textOf(path, locale).catch(() => null)
  return read ? { kind: 'text', ...read } : { kind: 'unreadable' }
}

async function textOf(path: string, locale: SupportedLocale): Promise<DocumentText | null> {
  const bytes = await readFile(path)
  const read = isDocument(bytes)
    ? await readDocumentApart(path, MOST_CHARACTERS)
    : plainText(bytes, locale)
  return read && wholeText(read).trim() === '' && bytes.length > 0 ? null : read
}

function plainText(bytes: Buffer, locale: SupportedLocale): DocumentText | null {
  if (isRtf(bytes)) {
    const { text, edges } = rtfText(bytes)
    const around = new Set(edges.flatMap((edge) => beside(edge.label, edge.text)))
    return shortened({ text, around: [...around].join('\n'), isCut: false }, MOST_CHARACTERS)
  }
  const text = decodeText(bytes, locale)
  return text === null ? null : shortened({ text, around: '', isCut: false }, MOST_CHARACTERS)
}

const isDocument = (bytes: Buffer) =>
  isPdf(bytes) || bytes.toString('latin1', 0, 4) === 'PK\x03\x04'
