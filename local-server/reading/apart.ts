import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { asList, asRecord, asText, parseJson } from '../../shared/json'
import { readDocumentText, shortened } from './document-text'
import type { DocumentText } from './document-text'
import { readDocument, readScan } from './documents'
import type { ReadingRules } from './documents'
import type { Scan } from './scanned-pdf'

/**
 * Documents come from anywhere, and one can be made to take all the time and memory that it gets. So each
 * is read by a program of its own, which the server outlives.
 */
const MOST_MS = 20_000
const MOST_MEMORY_MB = 512
const MOST_OUTPUT_BYTES = 32 * 1024 * 1024

let program: string | null = null

/** The server says where its reader is. What runs without one reads in its own process. */
export function readDocumentsWith(path: string): void {
  program = path
}

/** @throws for a damaged document, and for one that takes too much */
export async function readDocumentApart(
  path: string,
  rules: ReadingRules,
): Promise<DocumentText | null> {
  const { most, locale, isGiven = false } = rules
  if (program === null) {
    const read = await readDocument(await readFile(path), rules)
    return read && shortened(read, most)
  }
  return readDocumentText(await runReader(program, [path, String(most), locale, String(isGiven)]))
}

/** The pages of a scan, as pictures. */
export async function readScanApart(path: string): Promise<Scan> {
  if (program === null) return readScan(await readFile(path))
  const { pages, count } = asRecord(parseJson(await runReader(program, [path])))
  return {
    pages: asList(pages).map((page) => Buffer.from(asText(page), 'base64')),
    count: Number(count),
  }
}

const runReader = (reader: string, given: readonly string[]): Promise<string> =>
  inTurn(async () => {
    const { stdout } = await promisify(execFile)(
      process.execPath,
      [`--max-old-space-size=${MOST_MEMORY_MB}`, reader, ...given],
      { timeout: MOST_MS, killSignal: 'SIGKILL', maxBuffer: MOST_OUTPUT_BYTES, windowsHide: true },
    )
    return stdout
  })

/** A long task has many documents. One that hangs holds up a part of the others at most. */
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve(), Promise.resolve()]
let next = 0

function inTurn<T>(read: () => Promise<T>): Promise<T> {
  const lane = next % lanes.length
  next += 1
  const reading = (lanes[lane] ?? Promise.resolve()).then(read)
  lanes[lane] = reading.catch(() => null)
  return reading
}
