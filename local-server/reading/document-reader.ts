import { readFile } from 'node:fs/promises'
import { shortened } from './document-text'
import { readDocument } from './documents'

/** A program of its own: it writes the text of one document to its output, up to a length. */
const [path = '', most = ''] = process.argv.slice(2)
const read = await readDocument(await readFile(path), Number(most))
// Without a text there is no output either, and the exit code says so.
if (read === null) process.exitCode = 1
else process.stdout.write(JSON.stringify(shortened(read, Number(most))))
