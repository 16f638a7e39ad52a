import type { Content } from './content'
import { listed } from './file-names'
import { gitBytes } from './git'
import { NONE, readObjects } from './objects'

/** Earlier versions of a task's files, or of one. */
export interface Past<T> {
  /** What the task's changes are compared with now. */
  readonly begun: T
  /** What they were compared with when they were last applied. */
  readonly before: T
  readonly applied: T
}

/** Finds what a task has changed or taken back, and how that looked earlier. */
export async function lookBack(copy: string, tree: string, past: Past<string>) {
  const versions = [past.begun, past.before, past.applied]
  const lists = await Promise.all(versions.map((version) => filesBetween(copy, version, tree)))
  // What only one list names is in the other versions as it is now.
  const now = new Map(lists.flatMap((list) => [...list].map(([path, { next }]) => [path, next])))
  const entriesOf = (path: string): Past<string> => {
    const [begun = NOWHERE, before = NOWHERE, applied = NOWHERE] = lists.map(
      (list) => list.get(path)?.old ?? now.get(path),
    )
    return { begun, before, applied }
  }
  /** Also what was taken back after it was applied. What others did, no hand-over has changed. */
  const isOwn = (path: string) =>
    past.begun === past.before ||
    lists[0]?.has(path) ||
    entriesOf(path).applied !== entriesOf(path).before
  const isNew = (path: string) =>
    lists[2]?.has(path) || entriesOf(path).begun !== entriesOf(path).before
  const read = async (paths: readonly string[]) => {
    const files = paths.flatMap((path) =>
      [...new Set(Object.values(entriesOf(path)))].map((entry) => ({
        ...kept(entry),
        entry,
        path,
      })),
    )
    const texts = await readObjects(copy, files)
    const known = new Map(
      files.map(({ entry, mode, path }, at) => {
        const bytes = texts[at]
        return [`${entry} ${path}`, bytes ? { bytes, mode } : null]
      }),
    )
    return (path: string): Past<Content> => {
      const { begun, before, applied } = entriesOf(path)
      const fileOf = (entry: string) => known.get(`${entry} ${path}`) ?? null
      return { begun: fileOf(begun), before: fileOf(before), applied: fileOf(applied) }
    }
  }
  return { paths: [...now.keys()].filter(isOwn), isNew, read }
}

/** An entry is a mode with the name that git has for a content. */
const kept = (entry: string) => {
  const [mode = '', id = ''] = entry.split(' ')
  return { mode: Number.parseInt(mode, 8), id }
}

interface Entries {
  readonly old: string
  readonly next: string
}

/** What two versions have not in common, but for submodules: those are left as they are. */
async function filesBetween(copy: string, from: string, to: string) {
  const how = ['--no-renames', '--relative', '--raw', '--no-abbrev', '-z']
  const told = listed(await gitBytes(copy, ['diff', ...how, from, to]))
  const files = new Map<string, Entries>()
  for (let at = 0; at + 1 < told.length; at += 2) {
    const [oldMode = '', mode = '', old = '', next = ''] = (told[at] ?? '').slice(1).split(' ')
    if (oldMode === SUBMODULE || mode === SUBMODULE) continue
    files.set(told[at + 1] ?? '', { old: `${oldMode} ${old}`, next: `${mode} ${next}` })
  }
  return files
}

const NOWHERE = `0 ${NONE}`
const SUBMODULE = '160000'
