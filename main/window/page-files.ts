import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { dirname, extname, join, normalize, sep } from 'node:path'
import { APP_ORIGIN } from '../../shared/app-origin'
import type { ServedFile } from '../../shell/types'
import { getBundledPath, readServedUiFile } from '../updates/page/ui-cache'

const INDEX = '/index.html'

/** The page's own address, whichever build of it is shown and wherever its files come from. */
export const PAGE_URL = `${APP_ORIGIN}/`

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.txt': 'text/plain; charset=utf-8',
}

/** The names of built assets change with their content. Everything else is asked for anew. */
const cacheHeader = (path: string) => ({
  'cache-control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
})

let devServer: string | null = null

/** Shows what a development server makes of the sources. The address stays, and with it all storage. */
export function servePageFromDevServer(url: string): void {
  devServer = url
}

/** A file of the build that the window has loaded last: a newer one that came as an update, or our own. */
export async function pageFile(path: string, query: string): Promise<ServedFile | null> {
  if (devServer !== null) return fetchFile(new URL(path + query, devServer))
  const inside = path === '/' ? INDEX : path
  const updated = readServedUiFile(inside.slice(1))
  if (updated.ok) return withScriptsAhead(inside, { body: updated.bytes, ...describe(inside) })
  if (updated.reason !== 'not-serving') return null
  const own = await readPageFile(dirname(getBundledPath()), inside)
  return own && withScriptsAhead(inside, own)
}

/**
 * Names the page's first scripts ahead of it: the browser asks for them while it still waits for the page, and
 * prepares its frame.
 */
export async function withScriptsAhead(path: string, file: ServedFile): Promise<ServedFile> {
  if (path !== INDEX) return file
  const body = file.body instanceof Readable ? await text(file.body) : file.body.toString()
  const scripts = body.matchAll(
    /<(?:script type="module"|link rel="modulepreload")[^>]*"\.(\/assets\/[\w.-]+)"/g,
  )
  const link = Array.from(scripts, ([, name]) => `<${name}>; rel=modulepreload; crossorigin`).join()
  return { ...file, body, headers: { ...file.headers, ...(link && { link }) } }
}

const describe = (path: string) => ({
  type: TYPES[extname(path)] ?? 'application/octet-stream',
  headers: cacheHeader(path),
})

export async function readPageFile(root: string, path: string): Promise<ServedFile | null> {
  const file = normalize(join(root, path))
  if (!file.startsWith(root + sep)) return null
  const isFile = await stat(file).then(
    (found) => found.isFile(),
    () => false,
  )
  return isFile ? { body: createReadStream(file), ...describe(path) } : null
}

async function fetchFile(address: URL): Promise<ServedFile | null> {
  const response = await fetch(address)
  if (!response.ok) return null
  return {
    body: Buffer.from(await response.arrayBuffer()),
    type: response.headers.get('content-type') ?? 'application/octet-stream',
    headers: { 'cache-control': 'no-cache' },
  }
}
