import { lstat } from 'node:fs/promises'
import { bytesOf, isText, listed, placeIn } from './file-names'
import { gitBytes, GitError, type GitOptions } from './git'

/** One file that two versions of a folder have not in common. */
export interface Difference {
  readonly path: string
  readonly status: 'A' | 'D' | 'M'
  readonly additions: number
  readonly deletions: number
  readonly binary: boolean
  readonly patch: string
  /** The commit that the folder's own version names, for a submodule. */
  readonly submodule: string | null
}

/** Whatever the person has set up for their own eyes. */
export const AS_WRITTEN_HERE = [
  '--no-renames',
  '--no-ext-diff',
  '--no-textconv',
  '--no-color',
  '--src-prefix=a/',
  '--dst-prefix=b/',
  '--relative',
]

/** Of longer files nobody reads the difference. All of them would take that of the others away. */
const LONGEST_FILE = 8 * 1024 * 1024

/** For when there are very many. */
const SHORTER_FILE = LONGEST_FILE / 64

/** What has changed in a folder since a commit. */
export async function compare(
  cwd: string,
  words: readonly string[],
  options: GitOptions,
): Promise<readonly Difference[]> {
  const [facts, patches] = await Promise.all([
    gitBytes(
      cwd,
      [...upTo(LONGEST_FILE), '--raw', '--no-abbrev', '--numstat', '-z', ...words],
      options,
    ),
    patchesOf(cwd, words, options),
  ])
  const found: Difference[] = []
  const entries = new Map<string, readonly string[]>()
  const told = listed(facts)
  for (let at = 0; at < told.length; at += 1) {
    const line = told[at] ?? ''
    if (line.startsWith(':')) {
      at += 1
      entries.set(told[at] ?? '', line.slice(1).split(' '))
      continue
    }
    const [, added = '', deleted = '', path = ''] = /^(\S+)\t(\S+)\t(.*)$/s.exec(line) ?? []
    const [oldMode = '', newMode = '', old = '', , letter = ''] = entries.get(path) ?? []
    const isWords = added !== '-' || (await isLong(cwd, path))
    found.push({
      path,
      status: letter === 'A' || letter === 'D' ? letter : 'M',
      additions: Number(added) || 0,
      deletions: Number(deleted) || 0,
      binary: !isWords,
      patch: added === '-' ? '' : (patches.get(asShown(path)) ?? ''),
      submodule: [oldMode, newMode].includes('160000') ? old : null,
    })
  }
  return found
}

const upTo = (bytes: number) => ['-c', `core.bigFileThreshold=${bytes}`, 'diff', ...AS_WRITTEN_HERE]

const isLong = (cwd: string, path: string) =>
  lstat(placeIn(cwd, path)).then(
    ({ size }) => size > LONGEST_FILE,
    () => false,
  )

/** Git's texts are read as UTF-8, whatever the names in them are. */
const asShown = (path: string) => (isText(path) ? path : bytesOf(path).toString('utf8'))

/** By path. Empty where there are more than anybody reads: the list with its counts still stands. */
async function patchesOf(cwd: string, words: readonly string[], options: GitOptions) {
  const ask = (longest: number) =>
    gitBytes(cwd, ['-c', 'core.quotePath=false', ...upTo(longest), ...words], options)
  const all = await ask(LONGEST_FILE)
    .catch(unlessTooMuch(() => ask(SHORTER_FILE)))
    .catch(unlessTooMuch(() => Buffer.of()))
  const patches = all.toString('utf8').split(/^(?=diff --git )/m)
  return new Map(
    patches.filter((patch) => patch !== '').map((patch) => [pathIn(patch), patch] as const),
  )
}

const unlessTooMuch =
  <T>(otherwise: () => T) =>
  (error: unknown) => {
    if (error instanceof GitError && error.code === TOO_MUCH) return otherwise()
    throw error
  }

const TOO_MUCH = 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'

/** Which file a patch is about. Both names are the same where renames are told as two changes. */
export function pathIn(patch: string) {
  const line = patch.slice('diff --git '.length, patch.indexOf('\n'))
  if (!line.startsWith('"')) return line.slice('a/'.length, (line.length - 1) / 2)
  const quoted = line.slice(0, (line.length - 1) / 2)
  return quoted.slice('"a/'.length, -1).replaceAll(/\\([abfnrtv"\\]|\d{3})/g, unescaped)
}

const SIGNS: Readonly<Record<string, string>> = {
  t: '\t',
  n: '\n',
  r: '\r',
  a: '\x07',
  b: '\b',
  f: '\f',
  v: '\v',
}

const unescaped = (_: string, sign: string) =>
  sign.length === 3 ? String.fromCharCode(Number.parseInt(sign, 8)) : (SIGNS[sign] ?? sign)
