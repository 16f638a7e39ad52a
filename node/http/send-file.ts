/*
 * Answers a request with a file from disk, whole or in part. The file is opened once, and its
 * size, the range worked out from that size and the bytes sent all come from that one handle. The
 * content type follows from the extension of the name told to the client, which may differ from
 * that of the path.
 */
import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, extname } from 'node:path'
import { pipeline } from 'node:stream/promises'

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.gif': 'image/gif',
  '.htm': 'text/html; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.md': 'text/markdown; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

export const typeOfFile = (path: string) =>
  TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'

/** Sends a file, or the part of it that a player or a PDF reader asks for. */
export async function sendFile(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
  headers: Readonly<Record<string, string>> = {},
  name = basename(path),
) {
  // One that is saved anew meanwhile would be told with the size of another version.
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const range = readRange(request.headers.range, size)
    // The caller's headers are spread last, so they replace any of these that they name alike.
    response.writeHead(range ? 206 : 200, {
      'Content-Type': typeOfFile(name),
      'Content-Length': range ? range.end - range.start + 1 : size,
      'Content-Disposition': `inline; filename*=UTF-8''${encodeURIComponent(name)}`,
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-cache',
      ...(range ? { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` } : {}),
      ...headers,
    })
    // A HEAD request gets the headers alone. An empty file must stop here too: its last byte would
    // be -1, which a read stream refuses.
    if (request.method === 'HEAD' || size === 0) {
      response.end()
      return
    }
    // Both ends are inclusive. With `autoClose: false` the stream leaves the handle open, and
    // `finally` alone closes it.
    const part = range ?? { start: 0, end: size - 1 }
    // The reader may go away, which is its right.
    await pipeline(file.createReadStream({ ...part, autoClose: false }), response).catch(() => {})
  } finally {
    await file.close()
  }
}

/**
 * Null leads to the whole file with status 200: for no header, several ranges, or a start past the
 * end. Of 1000 bytes, `bytes=900-2000` gives 900 to 999, `bytes=-200` gives 800 to 999, and
 * `bytes=1000-` gives null.
 */
function readRange(value: string | undefined, size: number) {
  const match = /^bytes=(\d*)-(\d*)$/.exec(value ?? '')
  if (!match || (!match[1] && !match[2])) return null
  // Without a first number the second counts back from the end, and one larger than the file
  // starts at 0.
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]))
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1
  return start <= end ? { start, end } : null
}
