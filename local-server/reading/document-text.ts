import { asRecord, asText, parseJson } from '../../shared/json'

/** What a document says. */
export interface DocumentText {
  /** As the agent writes such a file. Changes to it are made from this text alone. */
  readonly text: string
  /** What stands around it, such as notes and comments. It can be read, but not changed. */
  readonly around: string
  /** Whether more stands in the document than is told here. */
  readonly isCut: boolean
}

/** A part of a package by its path, or an empty text. */
export type Part = (path: string) => string

/** What stands beside a text, with what it is. Nothing where it says nothing. */
export function beside(label: string, text: string): readonly string[] {
  const words = text.trim()
  if (words === '') return []
  return [`[${label}]${words.includes('\n') ? '\n' : ' '}${words}`]
}

const AROUND = '[Around this text, to read and not to change]'

/** All that is read, from top to bottom. */
export const wholeText = ({ text, around }: Pick<DocumentText, 'text' | 'around'>): string =>
  around === '' ? text : `${text}\n\n${AROUND}\n${around}`

/** Stands above what change_file can put back. */
export const REVISIONS = '[Its revisions, the newest first]'
/** The same for change_doc. */
export const VERSIONS = '[Its versions, the newest first]'

/** What a model writes anew from all that it has read. Notes and headers stay where they are. */
export const withoutAround = (written: string): string =>
  [REVISIONS, VERSIONS, AROUND].reduce((text, heading) => {
    const end = text.lastIndexOf(heading)
    return end < 0 ? text : text.slice(0, end).trimEnd()
  }, written)

/** Notes and comments are as long as a document at most. */
export function shortened({ text, around, isCut }: DocumentText, most: number): DocumentText {
  return {
    text: text.slice(0, most),
    around: around.slice(0, most),
    isCut: isCut || text.length > most || around.length > most,
  }
}

export function readDocumentText(written: string): DocumentText {
  const { text, around, isCut } = asRecord(parseJson(written))
  return { text: asText(text), around: asText(around), isCut: isCut === true }
}
