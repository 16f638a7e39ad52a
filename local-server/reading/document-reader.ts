import { readFile } from 'node:fs/promises'
import { normalizeLocale, SOURCE_LOCALE } from '../../shared/i18n/locales'
import { shortened } from './document-text'
import { readDocument, readScan } from './documents'

/** A program of its own: it writes the text of one document to its output, up to a length, or the pages of a scan. */
const [path = '', most = '', locale = '', isGiven = ''] = process.argv.slice(2)
const bytes = await readFile(path)
if (most === '') {
  const { pages, count } = await readScan(bytes)
  const written = pages.map((page) => page.toString('base64'))
  process.stdout.write(JSON.stringify({ pages: written, count }))
} else {
  const rules = {
    most: Number(most),
    locale: normalizeLocale(locale) ?? SOURCE_LOCALE,
    isGiven: isGiven === 'true',
  }
  const read = await readDocument(bytes, rules)
  // Without a text there is no output either, and the exit code says so.
  if (read === null) process.exitCode = 1
  else process.stdout.write(JSON.stringify(shortened(read, rules.most)))
}
