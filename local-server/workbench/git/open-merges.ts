import { readFile } from 'node:fs/promises'
import { Refusal } from '../refusal'
import { listed, namesOf, placeIn } from './file-names'
import { gitBytes } from './git'

/** What git puts around lines that it could not merge by itself. */
const MARKED = /^<{7}[^]*^>{7}/m

/** Committed or applied, both versions of a merge would stand in the file. Who has taken the marks out has decided. */
export async function refuseOpenMerges(cwd: string): Promise<void> {
  // Each stands there with its mode and version, and its name after a tab.
  const entries = listed(await gitBytes(cwd, ['ls-files', '--unmerged', '-z']))
  const paths = [...new Set(entries.map((entry) => entry.slice(entry.indexOf('\t') + 1)))]
  const texts = await Promise.all(
    paths.map((path) => readFile(placeIn(cwd, path), 'utf8').catch(() => '')),
  )
  const open = paths.filter((_, at) => MARKED.test(texts[at] ?? ''))
  if (open.length === 0) return
  const names = namesOf(open)
  throw new Refusal(409, `A merge is not finished: both versions still stand in ${names}.`)
}
