import { rmSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { asText } from '../../../shared/json'
import type { DocBlock } from '../../../shared/documents/document'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import type { KeptContent } from '../../../shared/web-page/page-memory'
import { fileNameFor, temporaryFolder } from '../../../node/files'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { localeIn } from '../../agent/texts/texts'
import { textDocument } from '../../office/document'
import { readMarkdown } from '../../documents/markdown-file'
import { withPictures } from '../../documents/export/pictures'
import { wordOf } from '../../documents/export/word'
import { pageWords } from '../../export/page-words'
import { findPrinter, finished, printed } from '../../export/print-page'
import { wholePage } from '../../export/whole-page'
import type { Artifact } from '../../store/artifacts'
import type { Previews } from '../../store/previews'
import type { Stores } from '../../stores'

/** The page fetches an export as soon as it is ready. */
const TAKEN_WITHIN_MS = 10 * 60_000

const isPage = (file: string) => /\.html?$/i.test(file)

/** The forms in which a file can be taken along. */
export function exportFormatsOf(file: string): readonly string[] {
  if (isPage(file)) return ['html', 'docx', ...(findPrinter() ? ['pdf'] : [])]
  return /\.md$/i.test(file) ? ['docx'] : []
}

export const exportRoutes = ({ artifacts }: Stores, previews: Previews) => {
  const busy = new Set<string>()
  return [
    route('POST /artifacts/workspace/{project}/{id}/export', async (call) => {
      const artifact = artifacts.find(call.params.id ?? '')
      if (!artifact) return notFound('This artifact')
      const format = asText((await call.json()).format)
      if (!exportFormatsOf(artifact.file).includes(format)) {
        return refuse(422, 'This file cannot be exported in this format.')
      }
      if (busy.has(artifact.id)) return refuse(429, 'An export of this file is still running.')
      busy.add(artifact.id)
      try {
        const entries = artifacts.pageContent.read(artifact.id)
        return await exported(artifact, format, previews, entries, localeIn(call))
      } finally {
        busy.delete(artifact.id)
      }
    }),
  ]
}

async function pageAs(
  format: string,
  html: string,
  entries: KeptContent,
): Promise<string | Buffer | null> {
  if (format === 'pdf') return printed(html, entries)
  // Whoever gets the page itself begins anew.
  if (format === 'html') return html
  // Much of a page can come from its scripts alone, and its styles say what is drawn, how large, and what is hidden.
  const isWritten = /<(?:script|svg|img)\b|\bhidden\b|\bnone\b/i.test(html) && findPrinter() !== ''
  const shown = isWritten ? await finished(html, entries) : html
  return shown === null ? null : textDocument(await pageWords(shown))
}

/** Markdown as a letter, and how many of its pictures are missing there: from elsewhere, gone, or within a text. */
async function letterOf(source: string, locale: SupportedLocale) {
  const { doc, pictures } = await readMarkdown(source, locale)
  const whole = await withPictures(doc, dirname(source), locale)
  const isThere = (block: DocBlock) => block.type === 'image' && block.src.startsWith('data:')
  const shown = whole.tabs.flatMap(({ blocks }) => blocks).filter(isThere)
  return { content: await wordOf(whole), omitted: pictures - shown.length }
}

/** Among other files, "index" says nothing. */
function stemOf({ file, title }: Artifact): string {
  const stem = basename(file, extname(file))
  return stem === 'index' && title ? fileNameFor(title) : stem
}

async function exported(
  artifact: Artifact,
  format: string,
  previews: Previews,
  entries: KeptContent,
  locale: SupportedLocale,
): Promise<Reply> {
  const source = join(artifact.folder, artifact.file)
  // The system's folder is everybody's. One that is made for each export lets in this person alone.
  const home = await mkdtemp(join(await temporaryFolder(), 'brisel-export-'))
  const remove = () => rmSync(home, { recursive: true, force: true })
  process.once('exit', remove)
  setTimeout(() => {
    process.off('exit', remove)
    void rm(home, { recursive: true, force: true })
  }, TAKEN_WITHIN_MS).unref()
  const filename = `${stemOf(artifact)}.${format}`
  const target = join(home, filename)
  const page = isPage(artifact.file) ? await wholePage(source, locale) : null
  const { content, omitted } = page
    ? { content: await pageAs(format, page.html, entries), omitted: page.omitted }
    : await letterOf(source, locale)
  if (content === null)
    return refuse(format === 'pdf' ? 504 : 500, 'Making the file took too long.')
  await writeFile(target, content)
  const { address } = previews.mount(target, 'agent')
  return json({ filename, serveUrl: `/api/v1${address}`, omittedCount: omitted })
}
