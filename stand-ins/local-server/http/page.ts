import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { PREVIEW_SCRIPT } from './preview-script'
import type { Reply } from '../../http/replies'

/** A page of an artifact never shares this server's origin, wherever it is opened. */
const HEADERS = {
  'Content-Security-Policy': 'sandbox allow-scripts allow-popups allow-forms allow-modals',
  'Cache-Control': 'no-cache',
}

/** A file of an artifact. Pages get the script by which the app follows them. */
export async function serveArtifactFile(path: string): Promise<Reply> {
  if (!/^\.html?$/i.test(extname(path))) {
    const active = /^\.(svg|xml|xhtml)$/i.test(extname(path))
    return { kind: 'file', path, headers: active ? HEADERS : { 'Cache-Control': 'no-cache' } }
  }
  const html = await readFile(path, 'utf8')

  const script = `<script>${PREVIEW_SCRIPT}</script>`
  const head = /<head[^>]*>/i.exec(html) ?? /<html[^>]*>|<!doctype[^>]*>/i.exec(html)
  const cut = head ? head.index + head[0].length : 0
  return {
    kind: 'bytes',
    body: `${html.slice(0, cut)}${script}${html.slice(cut)}`,
    type: 'text/html; charset=utf-8',
    headers: HEADERS,
  }
}
