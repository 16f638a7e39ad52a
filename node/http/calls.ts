import type { IncomingMessage } from 'node:http'
import { isRecord, type JsonRecord, parseJson } from '../../shared/json'

/** One request, as a route sees it. */
export interface Call {
  readonly params: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly headers: IncomingMessage['headers']
  /** The request came from the app's own window or its main process, not from a page in a frame. */
  readonly fromWindow: boolean
  /** The JSON object in the body; an empty body counts as an empty object. */
  readonly json: () => Promise<JsonRecord>
  readonly bytes: () => Promise<Buffer>
  /** Nobody waits for the answer any more. */
  readonly isGivenUp: () => boolean
}

const MAX_JSON_BYTES = 32 * 1024 * 1024
const MAX_UPLOAD_BYTES = 256 * 1024 * 1024

/** A body that cannot be read as asked. The server turns it into the refusal it carries. */
export class BadBody extends Error {
  constructor(
    readonly status: 400 | 413,
    message: string,
  ) {
    super(message)
  }
}

async function readAll(request: IncomingMessage, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  // What is too much is heard out, too: the connection would break, and nobody learn why.
  for await (const chunk of request) {
    const bytes = Buffer.isBuffer(chunk) ? chunk : Buffer.from(String(chunk))
    size += bytes.length
    if (size <= limit) chunks.push(bytes)
  }
  if (size > limit) throw new BadBody(413, '')
  return Buffer.concat(chunks)
}

export const readBytes = (request: IncomingMessage) => readAll(request, MAX_UPLOAD_BYTES)

export async function readJson(request: IncomingMessage): Promise<JsonRecord> {
  const body = (await readAll(request, MAX_JSON_BYTES)).toString('utf8')
  const value = body.trim() === '' ? {} : parseJson(body)
  if (!isRecord(value)) throw new BadBody(400, 'The request body must be a JSON object.')
  return value
}

/** What a page's form has sent. */
export const formOf = async (call: Call): Promise<URLSearchParams> =>
  new URLSearchParams((await call.bytes()).toString('utf8'))
