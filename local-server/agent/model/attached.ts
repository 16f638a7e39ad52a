import { readForeign } from '../../../node/files'
import { pagesOf, pictureForModel } from '../../office/picture'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import type { AttachedFile, Stage } from '../agent'
import { wholeText } from '../../reading/document-text'
import { isPdf, MOST_PAGES } from '../../reading/documents'
import { readAttached, readScannedPages } from '../../reading/read-file'
import type { Image } from '../../models/model'

/** What a model gets of a file. */
export interface Shown {
  readonly name: string
  /** Empty for a picture. */
  readonly text: string
  readonly images: readonly Image[]
  /** The agent may have changed it since. */
  readonly canChange?: boolean
}

/** For whom files are read. */
export interface Reader {
  /** It tells how the person's older files are written. */
  readonly locale: SupportedLocale
  /** Tells the person what can't be used of them. */
  readonly notice: Stage['notice']
}

/**
 * What a file is called says where to look first. It can still be something else.
 * @param longest the longest side of pictures
 */
export async function shownOf(file: AttachedFile, longest: number, reader: Reader): Promise<Shown> {
  const { name, path } = file
  const { locale, notice } = reader
  const asPicture = () => picturesOf(file, longest, reader)
  const first = isPicture(file) ? await asPicture() : null
  if (first) return first
  const reading = await readAttached(path, locale)
  if (reading.kind === 'missing') return { name, text: `[${name} is no longer there.]`, images: [] }
  if (reading.kind === 'text') {
    if (reading.isCut) notice('cutShort', [name])
    const rest = reading.isCut ? '\n[The rest of this file is left out.]' : ''
    const text = `The file ${name}:\n${fenced(wholeText(reading))}${rest}`
    const scan = isStamped(reading.text) ? await asPicture() : null
    return scan ? { ...scan, text: `${text}\n\n${scan.text}` } : { name, text, images: [] }
  }
  const picture = isPicture(file) ? null : await asPicture()
  if (picture) return picture
  notice('unreadable', [name])
  return { name, text: `[${name} cannot be read as text. The person knows.]`, images: [] }
}

const LONGEST_STAMP = 200

/** Of a scan, there may be only a stamp or an answer to read on each page. */
function isStamped(text: string): boolean {
  const pages = text.match(/^\[Page \d+\]$/gm)?.length ?? 0
  return text.length < pages * LONGEST_STAMP
}

const isPicture = ({ mime, name }: AttachedFile) =>
  /^image\/(png|jpeg|gif|webp|tiff)$/.test(mime) || /\.tiff?$/i.test(name)

/** A picture, or the pages of a scan. Null for what is neither. */
async function picturesOf(
  { name, path }: AttachedFile,
  longest: number,
  { notice }: Reader,
): Promise<Shown | null> {
  const bytes = await readForeign(path).catch(() => null)
  if (!bytes) return null
  const { pages, count } = isPdf(bytes) ? await readScannedPages(path) : await pagesIn(bytes)
  const pictures = await Promise.all(
    pages.map((page, at) => pictureForModel(page, longest, page === bytes ? at : 0)),
  )
  const images = pictures.filter((page) => page !== null)
  if (images.length === 0) return null
  if (count === 1 && !isPdf(bytes)) return { name, text: '', images }
  if (images.length < count) notice('cutShort', [name])
  const shown = images.length < count ? `first ${images.length} of its ${count} pages` : 'pages'
  return { name, text: `[The ${shown} of ${name} are attached as pictures.]`, images }
}

/** Each page of such a picture is found in the whole of it. */
async function pagesIn(bytes: Buffer) {
  const count = await pagesOf(bytes)
  return { pages: Array.from({ length: Math.min(count, MOST_PAGES) }, () => bytes), count }
}

export const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``
