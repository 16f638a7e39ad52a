import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { orIfMissing } from '../../../node/files'
import { openLetter } from '../../docs/changed-letter'
import type { Letter } from '../../docs/changed-letter'
import { changedWorkbook } from '../../docs/changed-workbook'
import { contentFor, isOfficeFile } from '../../office/from-text'
import type { Written } from '../../office/from-text'
import { readAsText } from '../../reading/read-file'
import { lacksData } from '../../reading/without-data'
import { isRtf } from '../../../shared/rtf'
import type { Artifact } from '../../store/artifacts'
import { putBeside } from '../../store/beside'
import { filesNamedIn, picturesFor } from './named-files'
import type { Workplace } from './tool'

/** Office programs add it to each file that they save. */
const MARK = 'docProps/app.xml'

const LOST =
  'An office program had saved the version before. Fonts, colours, pictures and charts that the person set there are not in this one: tell them, and that the version before is kept.'

/** Who writes a file anew without having read all of it would drop the rest. */
const unreadRest = (file: string) =>
  `Nothing was saved: ${file} is so long that only its beginning can be read, and the rest would be lost. Make a new file under another name, and tell the person why.`

const unshownData = (file: string) =>
  `Nothing was saved: ${file} holds pictures or other data that you were not shown, and that would be lost. Name the changes instead of its whole text.`

/** Why a file can't be written anew as a whole, or null. */
export async function lossIn(path: string, file: string, text: string): Promise<string | null> {
  if (lacksData(text)) return unshownData(file)
  const reading = await readAsText(path, 'en')
  return reading.kind === 'text' && reading.isCut ? unreadRest(file) : null
}

export async function letterIn(path: string, file: string): Promise<Letter | null> {
  if (extname(file).toLowerCase() !== '.docx') return null
  const bytes = await orIfMissing(readFile(path), null)
  try {
    return bytes && openLetter(bytes)
  } catch {
    // Damaged, or no such document: it can still be written anew.
    return null
  }
}

function workbookOver(file: string, bytes: Buffer, text: string, before?: string): Buffer | null {
  if (extname(file).toLowerCase() !== '.xlsx') return null
  try {
    return changedWorkbook(bytes, text, before)
  } catch {
    return null
  }
}

/**
 * The new content of a file that is there already. A letter or a workbook that the person laid out in an
 * office program keeps its look. Of other such files the model knows the words and figures alone, and has to say so.
 *
 * @param before the text of which only parts were replaced
 */
export async function contentOver(
  place: Workplace,
  artifact: Artifact,
  text: string,
  before?: string,
): Promise<Written> {
  const { folder, file } = artifact
  const path = join(folder, file)
  const reason = before === undefined ? await lossIn(path, file, text) : null
  if (reason !== null) return { ok: false, reason }
  const bytes = await orIfMissing(readFile(path), null)
  // The model reads its words alone, and would write them without their codes.
  if (bytes && isRtf(bytes) && !isRtf(Buffer.from(text))) {
    return { ok: false, reason: `Nothing was saved: ${file} can only be read. Make a .docx of it.` }
  }
  const shown = await filesNamedIn(place, text, file)
  const pictures = await picturesFor(file, shown)
  const written = contentFor(file, text, before, pictures)
  if (!written.ok) return written
  if (!isOfficeFile(file)) {
    await place.stores.artifacts.writeIn(artifact, (now) => putBeside(now, shown))
    return written
  }
  if (!bytes?.includes(MARK)) return written
  const content =
    (await letterIn(path, file))?.withText(text, pictures) ??
    workbookOver(file, bytes, text, before)
  if (content) return { ...written, content }
  return { ...written, note: [written.note, LOST].filter(Boolean).join(' ') }
}
