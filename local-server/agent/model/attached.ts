import { readFile } from 'node:fs/promises'
import { orIfMissing } from '../../../node/files'
import { pagesOf, pictureOf } from '../../office/picture'
import type { AttachedFile, Stage, Task } from '../agent'
import { wholeText } from '../../reading/document-text'
import { readAsText } from '../../reading/read-file'
import type { Image } from '../../models/model'

/** The sides of pictures, in pixels: models see no more of a larger one, and refuse very large ones. */
export const LONGEST_SIDE = 1568
const LONGEST_EARLIER_SIDE = 768
/** A file of an earlier message that is longer is sent once, and looked up after that. */
const LONGEST_REPEATED = 4000

export interface LongFile {
  readonly name: string
  readonly text: string
}

interface Attached {
  readonly texts: readonly string[]
  readonly longFiles: readonly LongFile[]
  readonly images: readonly Image[]
}

/** What a model gets of the files that came with a message. */
export async function attachedIn(
  files: readonly AttachedFile[],
  task: Task,
  stage: Stage,
  isEarlier: boolean,
): Promise<Attached> {
  const written = await Promise.all(
    files
      .filter((file) => !isImage(file) && !isScan(file))
      .map(async (file) => ({ name: file.name, text: await textOf(file, task, stage) })),
  )
  const isLong = ({ text }: LongFile) => isEarlier && text.length > LONGEST_REPEATED
  const longest = isEarlier ? LONGEST_EARLIER_SIDE : LONGEST_SIDE
  const pictures = files.filter(isImage)
  const images = await Promise.all(pictures.map((file) => imageOf(file, longest)))
  const scans = await Promise.all(files.filter(isScan).map((file) => scanOf(file, longest, stage)))
  return {
    texts: [
      ...written.filter((file) => !isLong(file)).map(({ text }) => text),
      ...scans.map(({ text }) => text),
      // By these it can show them in what it makes.
      ...(pictures.length > 0
        ? [`[Pictures: ${pictures.map(({ name }) => name).join(', ')}]`]
        : []),
    ],
    longFiles: written.filter(isLong),
    images: [...images.flat(), ...scans.flatMap((scan) => scan.images)],
  }
}

export const isImage = ({ mime }: Pick<AttachedFile, 'mime'>) =>
  /^image\/(png|jpeg|gif|webp)$/.test(mime)

/** No model takes these as they are. */
const isScan = ({ mime, name }: AttachedFile) => mime === 'image/tiff' || /\.tiff?$/i.test(name)
const MOST_PAGES = 10

/** The pages of a scan, each as a picture. */
async function scanOf({ name, path }: AttachedFile, longest: number, stage: Stage) {
  const bytes = await orIfMissing(readFile(path), null)
  if (!bytes) return { text: `[${name} is no longer there.]`, images: [] }
  const count = await pagesOf(bytes)
  const pages = await Promise.all(
    Array.from({ length: Math.min(count, MOST_PAGES) }, (_, page) =>
      pictureOf(bytes, longest, page),
    ),
  )
  const images = pages
    .filter((page) => page !== null)
    .map((page): Image => ({ mime: page.type, data: page.bytes.toString('base64') }))
  if (images.length === 0) return { text: unreadable(name, stage), images }
  if (images.length < count) stage.notice('cutShort', [name])
  const shown = images.length < count ? `first ${images.length} of its ${count} pages` : 'pages'
  return { text: `[The ${shown} of ${name} are attached as pictures.]`, images }
}

function unreadable(name: string, stage: Stage): string {
  stage.notice('unreadable', [name])
  return `[${name} cannot be read as text. The person knows.]`
}

/** Nothing where there is no file. */
export async function imageOf(
  { mime, path }: Pick<AttachedFile, 'mime' | 'path'>,
  longest: number,
): Promise<readonly Image[]> {
  const bytes = await orIfMissing(readFile(path), null)
  if (!bytes) return []
  const picture = await pictureOf(bytes, longest)
  const { type, bytes: sent } = picture ?? { type: mime, bytes }
  return [{ mime: type, data: sent.toString('base64') }]
}

async function textOf({ name, path }: AttachedFile, { locale }: Task, stage: Stage) {
  const reading = await readAsText(path, locale)
  if (reading.kind === 'missing') return `[${name} is no longer there.]`
  if (reading.kind === 'unreadable') return unreadable(name, stage)
  if (reading.isCut) stage.notice('cutShort', [name])
  const rest = reading.isCut ? '\n[The rest of this file is left out.]' : ''
  return `The file ${name}:\n${fenced(wholeText(reading))}${rest}`
}

export const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``
