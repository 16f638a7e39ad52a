import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { extname, join, relative } from 'node:path'
import { leadsInside } from '../../node/files'
import { errorCode, isMissing } from '../../node/fs-retry'
import { PAGE_APART, STORAGE_SCRIPT } from '../../node/frame-scripts'
import { putFirstInHead } from '../../shared/web-page/first-in-head'

/** Where a checked file's folder appears to its page. No such host exists: each request is answered here. */
export const LINT_ORIGIN = 'http://artifact.localhost'

export type LintFile =
  | { readonly ok: true; readonly path: string }
  | { readonly ok: false; readonly reason: 'not-found' | 'outside-folder' }

const NOT_FOUND = { ok: false, reason: 'not-found' } as const
const OUTSIDE = { ok: false, reason: 'outside-folder' } as const

/**
 * Finds the file behind a request of the page. A name must match the disk's letter for letter, so
 * that a page which only a forgiving disk would complete is reported.
 */
export async function lookUpLintFile(root: string, address: string): Promise<LintFile> {
  const url = new URL(address)
  if (url.origin !== LINT_ORIGIN) return OUTSIDE
  const names = namesIn(url.pathname)
  if (names === null) return NOT_FOUND
  if (names.includes('..') || names.includes('.')) return OUTSIDE
  try {
    return names.length === 0 ? NOT_FOUND : await findInside(root, names)
  } catch (error) {
    if (isMissing(error) || errorCode(error) === 'ELOOP') return NOT_FOUND
    throw error
  }
}

function namesIn(pathname: string): readonly string[] | null {
  try {
    return decodeURIComponent(pathname)
      .split('/')
      .filter((name) => name !== '')
  } catch {
    return null
  }
}

async function findInside(root: string, names: readonly string[]): Promise<LintFile> {
  let path = root
  for (const name of names) {
    // Only names that the disk lists become part of a path, never the request's own text.
    const listed = (await readdir(path)).find((entry) => entry === name)
    if (listed === undefined) return NOT_FOUND
    path = join(path, listed)
  }
  const file = await realpath(path)
  if (!leadsInside(relative(root, file))) return OUTSIDE
  return (await stat(file)).isFile() ? { ok: true, path: file } : NOT_FOUND
}

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html',
  '.htm': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.cjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.map': 'application/json',
  '.txt': 'text/plain',
  '.csv': 'text/csv',
  '.xml': 'application/xml',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.wasm': 'application/wasm',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.pdf': 'application/pdf',
}

/** The type that a file is served with, by its name. */
export const contentTypeOf = (path: string): string =>
  TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'

export interface LintAnswer {
  readonly status: 200 | 403 | 404
  readonly type?: string
  readonly body?: Buffer
  readonly policy?: string
}

export async function serveLintFile(root: string, address: string): Promise<LintAnswer> {
  const found = await lookUpLintFile(root, address)
  if (!found.ok) return { status: found.reason === 'not-found' ? 404 : 403 }
  const [type, body] = [contentTypeOf(found.path), await readFile(found.path)]
  if (type !== 'text/html') return { status: 200, type, body }
  // People see it in a frame that is trusted with nothing, and what fails there must fail here.
  const page = putFirstInHead(body.toString('utf8'), `<script>${STORAGE_SCRIPT}</script>`)
  return { status: 200, type, body: Buffer.from(page), policy: PAGE_APART }
}
