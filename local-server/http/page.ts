import { basename, extname } from 'node:path'
import { PAGE_APART } from '../../node/frame-scripts'
import { putFirstInHead } from '../../shared/web-page/first-in-head'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { readWords } from '../reading/peoples-files'
import { COMMENT_LAYER, PREVIEW_SCRIPT } from './preview-script'
import type { Reply } from '../../node/http/replies'

const APART = { 'Content-Security-Policy': PAGE_APART }

/**
 * For a page that may have come by letter: it draws and runs what lies beside it, as it would in a browser
 * that opened it from the disk, but reads no file there and asks nobody else for anything.
 */
export const CLOSED_IN = {
  'Content-Security-Policy': [
    APART['Content-Security-Policy'],
    "default-src 'self' data: blob: 'unsafe-inline' 'unsafe-eval'",
    'connect-src data: blob:',
    "form-action 'none'",
  ].join('; '),
}

/** A file as it is, whoever wrote it. */
export const serveFile = (path: string, name = basename(path), headers = {}): Reply => ({
  kind: 'file',
  path,
  name,
  headers: { ...(/\.(html?|xhtml|svg|xml)$/i.test(name) && APART), ...headers },
})

/** A page with a script ahead of its own. */
export function withScript(html: string, script: string, headers = {}): Reply {
  return {
    kind: 'bytes',
    body: putFirstInHead(html, `<script>${script}</script>`),
    type: 'text/html; charset=utf-8',
    headers: { ...APART, 'Cache-Control': 'no-cache', ...headers },
  }
}

/**
 * A file of an artifact. Pages get the scripts by which the app follows them, unless somebody wants to
 * keep them.
 */
export async function servePreview(
  path: string,
  query: URLSearchParams,
  locale: SupportedLocale,
  headers = {},
): Promise<Reply> {
  const isShown = /^\.html?$/i.test(extname(path)) && !query.has('download')
  const html = isShown ? await readWords(path, locale) : null
  if (html === null) return serveFile(path, basename(path), headers)
  const script = query.has('__vekkoComments')
    ? `${PREVIEW_SCRIPT};${COMMENT_LAYER}`
    : PREVIEW_SCRIPT
  return withScript(html, script, headers)
}
