import { gunzipSync } from 'node:zlib'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { decodeText } from '../../shared/text/plain-text'
import { isRtf, rtfText } from '../../shared/text/rtf'
import { beside, shortened, wholeText } from './document-text'
import type { DocumentText } from './document-text'
import { heldText } from './held-files'
import type { HeldFile } from './held-files'
import { isHidden } from './peoples-files'
import type { Scan } from './scanned-pdf'

export interface ReadingRules {
  /** The most characters that are wanted. */
  readonly most: number
  /** It tells how the person's older files are written. */
  readonly locale: SupportedLocale
  /** The person gave it to the agent themselves. Of others, hidden files in it are only named. */
  readonly isGiven?: boolean
}

/** A letter can hold a letter, which holds an archive. */
const DEEPEST = 4
const MOST_UNPACKED_BYTES = 128 * 1024 * 1024

/**
 * The text of a PDF, an office file, a saved letter or an archive, or null for what is none of them. Their
 * readers are large, and load alone.
 */
export async function readDocument(
  bytes: Buffer,
  rules: ReadingRules,
  depth = 0,
): Promise<DocumentText | null> {
  const held = (files: readonly HeldFile[]) =>
    heldText(files.map(withoutHidden), rules.most, (file, most) =>
      depth < DEEPEST ? readHeld(Buffer.from(file), { ...rules, most }, depth + 1) : null,
    )
  const withoutHidden = (file: HeldFile) =>
    rules.isGiven || !isHidden(file.name) ? file : { ...file, bytes: Buffer.of() }
  if (isPdf(bytes)) {
    const { readPdf } = await import('./pdf')
    return readPdf(bytes, rules.most)
  }
  if (isPacked(bytes)) {
    return readHeld(gunzipSync(bytes, { maxOutputLength: MOST_UNPACKED_BYTES }), rules, depth + 1)
  }
  if (isMail(bytes)) {
    const { readMails } = await import('./mail')
    return readMails(bytes, held)
  }
  if (isCompound(bytes)) {
    const { readOutlook } = await import('./outlook')
    return readOutlook(bytes, held)
  }
  const [{ openPackage }, { readArchive }] = await Promise.all([
    import('./office/package'),
    import('./archive'),
  ])
  return openPackage(bytes) ?? readArchive(bytes, held)
}

/** Of a scan, and of other pictures with several pages. */
export const MOST_PAGES = 10
/** The sides of pictures, in pixels: models see no more of a larger one, and refuse very large ones. */
export const LONGEST_SIDE = 1568

export async function readScan(bytes: Buffer): Promise<Scan> {
  const { scannedPages } = await import('./scanned-pdf')
  return scannedPages(bytes, MOST_PAGES, LONGEST_SIDE)
}

async function readHeld(bytes: Buffer, rules: ReadingRules, depth: number) {
  if (depth > DEEPEST) return null
  const read = isDocument(bytes)
    ? await readDocument(bytes, rules, depth).catch(() => null)
    : plainText(bytes, rules)
  return read && wholeText(read).trim() !== '' ? shortened(read, rules.most) : null
}

export function plainText(bytes: Buffer, { locale, most }: ReadingRules): DocumentText | null {
  if (isRtf(bytes)) {
    const { text, edges } = rtfText(bytes)
    const around = new Set(edges.flatMap((edge) => beside(edge.label, edge.text)))
    return shortened({ text, around: [...around].join('\n'), isCut: false }, most)
  }
  const text = decodeText(bytes, locale)?.replaceAll(UNSEEN, '') ?? null
  return text === null ? null : shortened({ text, around: '', isCut: false }, most)
}

/** Some servers of models take no text that has them. */
const UNSEEN = /[^\P{Cc}\s]/gu

/** Whether it takes a reader of its own. */
export const isDocument = (bytes: Buffer): boolean =>
  isPdf(bytes) || isZip(bytes) || isPacked(bytes) || isCompound(bytes) || isMail(bytes)

const isZip = (bytes: Buffer) => bytes.toString('latin1', 0, 4) === 'PK\x03\x04'
const isTar = (bytes: Buffer) => bytes.toString('latin1', 257, 262) === 'ustar'

/** Something may stand before it. So it does in notes about such files, and in an archive that holds one unpacked. */
export function isPdf(bytes: Buffer): boolean {
  const start = bytes.subarray(0, 1024).indexOf('%PDF-')
  return start === 0 || (start > 0 && bytes.includes('startxref') && !isZip(bytes) && !isTar(bytes))
}
const isPacked = (bytes: Buffer) => bytes.toString('latin1', 0, 3) === '\x1F\x8B\x08'
const isCompound = (bytes: Buffer) => bytes.toString('latin1', 0, 4) === '\xD0\xCF\x11\xE0'

/** What programs write above each letter, and people do not. */
const SENT = /^(?:message-id|mime-version|received|return-path):/im
const LONGEST_HEAD = 256 * 1024

/** A saved letter, or a whole mailbox. */
function isMail(bytes: Buffer): boolean {
  const [head = ''] = bytes.toString('latin1', 0, LONGEST_HEAD).split(/\r?\n\r?\n/, 1)
  return (
    SENT.test(head) &&
    /^(?:from|date|subject):/im.test(head) &&
    head.split(/\r?\n/).every((line, at) => /^(?:[!-9;-~]+:|[ \t])/.test(line) || at === 0)
  )
}
