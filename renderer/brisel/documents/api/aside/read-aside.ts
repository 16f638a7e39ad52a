import type { DocRecord } from '../../../../../shared/documents/document'
import { readDocument } from '../../../../../shared/documents/read-document'
import { isRecord, parseRecord, type JsonRecord } from '../../../../../shared/json'
import { withDifference } from './difference'
import type { ReadAnswer, ReadCall } from './read-answer.worker'
import { textIn, type Text } from './text-in'

/** Shorter answers are read sooner than handed on. In bytes, or in letters. */
const LONG = 200_000

interface Waiting {
  readonly about: string
  readonly text: Text
  readonly resolve: (answer: JsonRecord | null) => void
}

/** They need not be looked through again. */
const read = new WeakSet<object>()

/** The document in an answer. Null where there is none. */
export const documentOf = ({ doc }: JsonRecord): DocRecord | null =>
  isRecord(doc) && read.has(doc) ? (doc as unknown as DocRecord) : readDocument(doc)

const waiting = new Map<number, Waiting>()
/** The documents as the worker told of them last. */
const told = new Map<string, DocRecord>()
let lastCall = 0
let worker: Worker | null = null

function take({ id, answer, difference }: ReadAnswer): void {
  const call = waiting.get(id)
  waiting.delete(id)
  if (!call) return
  if (!answer || !difference) {
    call.resolve(answer)
    return
  }
  const doc = withDifference(told.get(call.about), difference) as DocRecord
  told.set(call.about, doc)
  read.add(doc)
  call.resolve({ ...answer, doc })
}

function startWorker(): Worker {
  const started = new Worker(new URL('./read-answer.worker.ts', import.meta.url), {
    type: 'module',
  })
  started.addEventListener('message', ({ data }: MessageEvent<ReadAnswer>) => take(data))
  started.addEventListener('error', () => {
    worker = null
    told.clear()
    // Slower, and the same.
    for (const { text, resolve } of waiting.values()) resolve(parseRecord(textIn(text)))
    waiting.clear()
  })
  return started
}

/**
 * Reads an answer about a document. A long one is read beside the page, which goes on meanwhile, and its
 * document shares with the one before whatever did not change.
 */
export function readAside(
  about: string,
  text: Text,
): JsonRecord | null | Promise<JsonRecord | null> {
  const length = typeof text === 'string' ? text.length : text.byteLength
  if (length < LONG || typeof Worker === 'undefined') return parseRecord(textIn(text))
  worker ??= startWorker()
  lastCall += 1
  const call: ReadCall = { id: lastCall, about, text }
  return new Promise((resolve) => {
    waiting.set(call.id, { about, text, resolve })
    worker?.postMessage(call)
  })
}

/** Lets go of a document that nobody looks at any more. */
export function forgetAside(about: string): void {
  if (!told.delete(about)) return
  worker?.postMessage({ id: 0, about } satisfies ReadCall)
}
