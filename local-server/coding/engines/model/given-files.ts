import { stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import type { SupportedLocale } from '../../../../shared/i18n/locales'
import { asText, type JsonRecord, recordsOf } from '../../../../shared/json'
import { isRtf } from '../../../../shared/text/rtf'
import { isFolder, readForeign } from '../../../../node/files'
import { typeOfFile } from '../../../../node/http/send-file'
import { fenced, shownOf as readShown } from '../../../agent/model/attached'
import type { Reader, Shown } from '../../../agent/model/attached'
import { wholeText } from '../../../reading/document-text'
import { isDocument } from '../../../reading/documents'
import { readWords } from '../../../reading/peoples-files'
import { readAttached } from '../../../reading/read-file'
import type { CodingEvent, Session } from '../../../workbench/records'
import { shortened } from '../../../workbench/tools/command'
import type { Done } from '../../../workbench/tools/done'
import { numbered } from '../../../workbench/edits/edit-text'
import { showLines } from '../../../workbench/tools/look'
import type { Turn } from '../../../workbench/turn'

/** Of a lock file, the model needs little. It can look up the rest. */
const LONGEST_TEXT = 20_000
const LONGEST_DOCUMENT = 100_000

/** What a model is shown of a file that the person attached to a message, or pointed at in it. */
export async function shownOf(
  session: Session,
  reference: JsonRecord,
  longest: number,
  { locale, notice }: Reader,
): Promise<Shown> {
  const { path, isOfTask } = placeOf(session, reference)
  // Another file of the task can have the same name.
  const name = isOfTask ? asText(reference.relative_path) : path
  const only = (text: string) => ({ name, text, images: [] })
  if (await isFolder(path)) return only(`[${name} is a folder.]`)
  const text = await plainTextOf(path, locale)
  if (text === null) {
    const reader: Reader = { locale, notice: (about) => notice(about, [basename(path)]) }
    const shown = await readShown({ name, path, mime: typeOfFile(path) }, longest, reader)
    return { ...shown, text: shortened(shown.text, LONGEST_DOCUMENT) }
  }
  if (!isOfTask) return only(`The file ${name}:\n${fenced(shortened(text, LONGEST_TEXT))}`)
  const lines = shortened(linesOf(text, reference), LONGEST_TEXT)
  return { ...only(`${asText(reference.name)}:\n${lines}`), canChange: true }
}

function linesOf(text: string, { line_start: first, line_end: last }: JsonRecord) {
  const lines = text.split('\n')
  return numbered(lines, (Number(first) || 1) - 1, Number(last) || lines.length)
}

/** Files of the task are named by their folder, others by where they lie on this computer. */
function placeOf({ workspaces }: Session, reference: JsonRecord) {
  const folder = workspaces.find((one) => one.folder_id === reference.resource_id)
  const relative = asText(reference.relative_path)
  const isOfTask = folder !== undefined && relative !== ''
  const path = isOfTask ? join(folder.workspace_path, relative) : asText(reference.path)
  return { path, isOfTask }
}

const LARGEST_TEXT = 64 * 1024 * 1024

/** Null for letters, tables and pictures, which take a reader of their own, and for what is very long. */
async function plainTextOf(path: string, locale: SupportedLocale): Promise<string | null> {
  const info = await stat(path).catch(() => null)
  if (!info?.isFile() || info.size > LARGEST_TEXT) return null
  const bytes = await readForeign(path).catch(() => null)
  return !bytes || isDocument(bytes) || isRtf(bytes) ? null : readWords(path, locale)
}

export const filesOf = ({ data }: CodingEvent) => recordsOf(data.attachments)

/** People write a paragraph as one line, and programs a whole file. More of one isn't shown. */
const PIECES = /[^]{1,400}/g

/** Reads on in what the person gave to the agent: that lies elsewhere, or is no text that tools can show. */
export async function readGiven(
  turn: Turn,
  { path: asked, from }: JsonRecord,
  locale: SupportedLocale,
): Promise<Done | null> {
  const [session, named] = [turn.session(), asText(asked)]
  const place = turn
    .earlier()
    .flatMap(filesOf)
    .map((reference) => placeOf(session, reference).path)
    .findLast((path) => path === resolve(session.workspace_path, named) || basename(path) === named)
  if (place === undefined) return null
  const reading = await readAttached(place, locale)
  if (reading.kind !== 'text') return null
  const text = (await plainTextOf(place, locale)) ?? wholeText(reading)
  const lines = text.split('\n').flatMap((line) => line.match(PIECES) ?? [''])
  return showLines(turn, named, lines, Number(from))
}
