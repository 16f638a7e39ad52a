import { readFile } from 'node:fs/promises'
import { orIfMissing } from '../../../node/files'
import { pictureOf } from '../../office/picture'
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
      .filter((file) => !isImage(file))
      .map(async (file) => ({ name: file.name, text: await textOf(file, task, stage) })),
  )
  const isLong = ({ text }: LongFile) => isEarlier && text.length > LONGEST_REPEATED
  const longest = isEarlier ? LONGEST_EARLIER_SIDE : LONGEST_SIDE
  const images = await Promise.all(files.filter(isImage).map((file) => imageOf(file, longest)))
  return {
    texts: written.filter((file) => !isLong(file)).map(({ text }) => text),
    longFiles: written.filter(isLong),
    images: images.flat(),
  }
}

const isImage = ({ mime }: AttachedFile) => /^image\/(png|jpeg|gif|webp)$/.test(mime)

async function imageOf({ mime, path }: AttachedFile, longest: number): Promise<readonly Image[]> {
  const bytes = await orIfMissing(readFile(path), null)
  if (!bytes) return []
  const picture = await pictureOf(bytes, longest)
  const { type, bytes: sent } = picture ?? { type: mime, bytes }
  return [{ mime: type, data: sent.toString('base64') }]
}

async function textOf({ name, path }: AttachedFile, { locale }: Task, stage: Stage) {
  const reading = await readAsText(path, locale)
  if (reading.kind === 'missing') return `[${name} is no longer there.]`
  if (reading.kind === 'unreadable') {
    stage.notice('unreadable', [name])
    return `[${name} cannot be read as text. The person knows.]`
  }
  if (reading.isCut) stage.notice('cutShort', [name])
  const rest = reading.isCut ? '\n[The rest of this file is left out.]' : ''
  return `The file ${name}:\n${fenced(wholeText(reading))}${rest}`
}

export const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``
