import { readFile } from 'node:fs/promises'
import { normalizeLocale, SOURCE_LOCALE } from '../../shared/i18n/locales'
import { shortened } from './document-text'
import { readDocument } from './documents'

/** A program of its own: it writes the text of one document to its output, up to a length. */
const [path = '', most = '', locale = ''] = process.argv.slice(2)
const rules = { most: Number(most), locale: normalizeLocale(locale) ?? SOURCE_LOCALE }
const read = await readDocument(await readFile(path), rules)
// Without a text there is no output either, and the exit code says so.
if (read === null) process.exitCode = 1
else process.stdout.write(JSON.stringify(shortened(read, rules.most)))
