import { open, readFile, stat } from 'node:fs/promises'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { orIfMissing } from '../../node/files'
import { readDocumentApart, readScanApart } from './apart'
import { shortened, wholeText } from './document-text'
import type { DocumentText } from './document-text'
import { isDocument, plainText } from './documents'
import type { Scan } from './scanned-pdf'
import { withoutData } from './without-data'

/** What can be said of a file in words. */
export type Reading =
  | ({ readonly kind: 'text' } & DocumentText)
  | { readonly kind: 'unreadable' }
  | { readonly kind: 'missing' }

/** About a hundred thousand tokens, which the larger models take. Others are given less of it. */
const MOST_CHARACTERS = 400_000
const MOST_BYTES = 64 * 1024 * 1024
/** As large as an attached file may be. No text can be much longer here. */
const MOST_READ_IN_PARTS = 256 * 1024 * 1024

/** A task's files are read again for each of its messages. */
const MOST_KEPT = 20
const kept = new Map<string, Promise<Reading>>()

/**
 * Reads the text of a file by what it holds. Its name may say anything.
 * @param isGiven the person attached it
 */
export async function readAsText(
  path: string,
  locale: SupportedLocale,
  isGiven = false,
): Promise<Reading> {
  const info = await orIfMissing(stat(path), null)
  if (!info?.isFile()) return { kind: 'missing' }
  const read = info.size > MOST_BYTES ? readStart : readWhole
  const state = [path, info.mtimeMs, info.size, locale, isGiven].join(' ')
  // A damaged file, or one with a password, has no text for us.
  return remembered(kept, state, () => read(path, locale, isGiven), {
    kind: 'unreadable',
  })
}

/** What took too long may do so again: it isn't tried with each message. */
const TRY_AGAIN_MS = 300_000

/** @param failed stands for what could not be read. The machine may only have been too busy. */
function remembered<T>(
  all: Map<string, Promise<T>>,
  state: string,
  read: () => Promise<T>,
  failed: T,
) {
  const readNow = () =>
    read().catch(() => {
      setTimeout(() => all.delete(state), TRY_AGAIN_MS).unref()
      return failed
    })
  const reading = all.get(state) ?? readNow()
  all.delete(state)
  all.set(state, reading)
  const [oldest = ''] = all.keys()
  if (all.size > MOST_KEPT) all.delete(oldest)
  return reading
}

const scans = new Map<string, Promise<Scan>>()
const NO_SCAN: Scan = { pages: [], count: 0 }

/** The pages of an attached PDF without a text. What is attached never changes. */
export const readScannedPages = (path: string): Promise<Scan> =>
  remembered(scans, path, () => readScanApart(path), NO_SCAN)

async function readWhole(
  path: string,
  locale: SupportedLocale,
  isGiven: boolean,
): Promise<Reading> {
  const read = await textOf(path, locale, isGiven)
  return read ? { kind: 'text', ...read } : { kind: 'unreadable' }
}

/** What a person attached is read without the pictures that stand in it as letters. */
export async function readAttached(path: string, locale: SupportedLocale): Promise<Reading> {
  const reading = await readAsText(path, locale, true)
  if (reading.kind !== 'text') return reading
  const start = withoutData(reading.text)
  if (start === reading.text) return reading
  const whole = reading.isCut ? await readWholeText(path, locale) : null
  if (whole === null) return { ...reading, text: start }
  const { around } = reading
  const text = withoutData(whole)
  return { kind: 'text', ...shortened({ text, around, isCut: false }, MOST_CHARACTERS) }
}

/** Of a long log, the beginning says something, too. */
async function readStart(path: string, locale: SupportedLocale): Promise<Reading> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(MOST_CHARACTERS) })
    const bytes = buffer.subarray(0, bytesRead)
    const read = isDocument(bytes) ? null : plainText(bytes, { locale, most: MOST_CHARACTERS })
    return read ? { kind: 'text', ...read, isCut: true } : { kind: 'unreadable' }
  } finally {
    await file.close()
  }
}

/** All of a long text, for who reads it in parts. Null for a document, and for what is no text. */
export async function readWholeText(path: string, locale: SupportedLocale): Promise<string | null> {
  const info = await stat(path)
  if (info.size > MOST_READ_IN_PARTS) return null
  const bytes = await readFile(path)
  return isDocument(bytes) ? null : (plainText(bytes, { locale, most: Infinity })?.text ?? null)
}

async function textOf(
  path: string,
  locale: SupportedLocale,
  isGiven: boolean,
): Promise<DocumentText | null> {
  const bytes = await readFile(path)
  const rules = { locale, most: MOST_CHARACTERS, isGiven }
  const read = isDocument(bytes) ? await readDocumentApart(path, rules) : plainText(bytes, rules)
  return read && wholeText(read).trim() === '' && bytes.length > 0 ? null : read
}
