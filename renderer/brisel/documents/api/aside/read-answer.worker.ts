/** Reads what the server says about long documents, and tells the page what is new in it. */
import { readDocument } from '../../../../../shared/documents/read-document'
import type { DocRecord } from '../../../../../shared/documents/document'
import { parseRecord } from '../../../../../shared/json'
import { differenceOf, type Difference } from './difference'
import { textIn, type Text } from './text-in'

export interface ReadCall {
  readonly id: number
  /** The document that the answer is about. Without a text, it was closed. */
  readonly about: string
  readonly text?: Text
}

export interface ReadAnswer {
  readonly id: number
  /** The answer without its document. Null where it is none. */
  readonly answer: Readonly<Record<string, unknown>> | null
  /** Between the document as it was told last, and as it is. Null where there is none in the answer. */
  readonly difference: Difference | null
}

const told = new Map<string, DocRecord>()

addEventListener('message', ({ data: { id, about, text } }: MessageEvent<ReadCall>) => {
  if (text === undefined) {
    told.delete(about)
    return
  }
  const record = parseRecord(textIn(text))
  const { doc, ...answer } = record ?? {}
  const next = readDocument(doc)
  const difference = next && differenceOf(told.get(about), next)
  if (next) told.set(about, next)
  postMessage({ id, answer: record && answer, difference } satisfies ReadAnswer)
})
