import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { orIfMissing } from '../../../node/files'
import { DOCUMENT_END, readAsWritten } from '../../documents/for-agent'
import type { Task } from '../agent'
import { fenced } from './attached'

/** How much of its files goes out with every message, in characters. A model with tools reads the rest. */
const MOST_SHOWN = 12_000
/** Who is asked to change a certain file needs to see it. */
const MOST_SHOWN_TO_CHANGE = 30_000

/** A file that the model made in this task, as it is now. */
export interface MadeFile {
  readonly path: string
  readonly title: string
  /** Null where there is none, or no file any more. */
  readonly text: string | null
  readonly isDeleted: boolean
  /** The model sees its text with each message. */
  readonly isShown: boolean
}

/** The latest first. */
export async function readMadeFiles({ files, locale, tools }: Task): Promise<readonly MadeFile[]> {
  const read = await Promise.all(
    files.map(async ({ path, title }) => {
      const reading = await readAsWritten(path, locale)
      const facts = await orIfMissing(stat(path), null)
      const text = reading.kind === 'text' ? reading.text : null
      const file = { path, title, text, isDeleted: reading.kind === 'missing' }
      return { file, changedAt: facts?.mtimeMs ?? 0 }
    }),
  )
  const most = tools ? MOST_SHOWN_TO_CHANGE : MOST_SHOWN
  let length = 0
  return read
    .toSorted((one, other) => other.changedAt - one.changedAt)
    .map(({ file }) => {
      length += file.text?.length ?? 0
      return { ...file, isShown: length <= most }
    })
}

/** @param canRead a model without tools could not see them otherwise */
export function toldOfFiles(files: readonly MadeFile[], canRead: boolean): readonly string[] {
  return files.map((file) => {
    const isDoc = file.path.endsWith(DOCUMENT_END)
    const made = `You made ${isDoc ? `the doc “${file.title}”` : nameOf(file)} in this task`
    if (file.isDeleted) return `${made}. It was deleted.`
    if (file.text === null) return `${made}.`
    return file.isShown || !canRead
      ? `${made}:\n${fenced(file.text)}`
      : `${made}. It has ${file.text.length} characters: ${isDoc ? 'read_doc' : 'read_file'} shows them.`
  })
}

/** People name it by the title of its card. */
function nameOf({ path, title }: MadeFile): string {
  const file = basename(path)
  return title === file ? `the file ${file}` : `“${title}” as the file ${file}`
}
