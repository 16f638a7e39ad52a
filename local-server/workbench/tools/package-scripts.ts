import { basename, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { asRecord, asText, parseRecord } from '../../../shared/json'
import { readForeign } from '../../../node/files'
import { lookAtWork } from '../git/cautious'
import { askGit } from '../git/git'
import type { Session, TaskFolder } from '../records'
import { filesOf } from './files'

type Scripts = ReadonlyMap<string, string>

export interface Script {
  readonly name: string
  readonly text: string
}

const PACKAGE = 'package.json'

const readPackage = (path: string): Promise<string> => readForeign(path).then(String, () => '')

/** The commands that a package names, by their names. */
export function scriptsIn(packageFile: string): Scripts {
  const { scripts } = parseRecord(packageFile) ?? {}
  return new Map(Object.entries(asRecord(scripts)).map(([name, line]) => [name, asText(line)]))
}

const RUNS_SCRIPTS = /^(?:npm|pnpm|yarn|bun|node)(?:\.cmd|\.exe)?\s/
const INSTALLS = ['install', 'prepare']
/** What words run whose scripts have other names. */
const MEANT: ReadonlyMap<string, readonly string[]> = new Map([
  ['t', ['test']],
  ['tst', ['test']],
  ['restart', ['stop', 'start']],
  ...['install', 'i', 'ci', 'add', 'update'].map((word) => [word, INSTALLS] as const),
])

/** What a line can come to run of a package: the scripts that it names, and those that these name. */
function scriptsBehind(line: string, scripts: Scripts): readonly Script[] {
  const names = new Set(line.split(/\s+/).flatMap((word) => [word, ...(MEANT.get(word) ?? [])]))
  // A set goes on to what is added meanwhile.
  for (const name of names) {
    const words = (scripts.get(name) ?? '').split(/[\s"'&|;()]+/)
    for (const other of scripts.keys()) {
      const isNamed = words.some((word) =>
        word.endsWith('*') ? other.startsWith(word.replace(/\*+$/, '')) : word === other,
      )
      if (isNamed || other === `pre${name}` || other === `post${name}`) names.add(other)
    }
  }
  return [...scripts].flatMap(([name, text]) => (names.has(name) ? [{ name, text }] : []))
}

/** What a line comes to run of the packages of a task. */
export async function scriptsRunBy(
  { workspaces }: Session,
  line: string,
): Promise<readonly Script[]> {
  if (!RUNS_SCRIPTS.test(`${line} `)) return []
  const lists = workspaces.map(async ({ workspace_path: folder }) =>
    (await filesOf(folder))
      .filter((path) => basename(path) === PACKAGE)
      .map((path) => join(folder, path)),
  )
  const paths = (await Promise.all(lists)).flat()
  const texts = await Promise.all(paths.map(readPackage))
  return texts.flatMap((text) => scriptsBehind(line, scriptsIn(text)))
}

const PACKAGES = ['--', `:(glob)**/${PACKAGE}`, ':(exclude,glob)**/node_modules/**'] as const

/** Whether all that a line runs still stands there as it did when the task began. */
export async function runsWhatWasThere({ workspaces }: Session, line: string): Promise<boolean> {
  if (!RUNS_SCRIPTS.test(`${line} `)) return true
  const states = workspaces.map((folder) => isAsBefore(folder, line))
  return (await Promise.all(states)).every(Boolean)
}

async function isAsBefore(task: TaskFolder, line: string): Promise<boolean> {
  const { workspace_path: folder, base_revision: base } = task
  const { env, flags } = await lookAtWork(task)
  const changes = ['diff', ...flags, '--name-only', '--relative', '-z', base ?? 'HEAD']
  const changed = await Promise.all([
    askGit(folder, [...changes, ...PACKAGES], { env }),
    askGit(folder, ['ls-files', '--others', '--exclude-standard', '-z', ...PACKAGES]),
  ])
  // Nobody knows what stood there.
  if (changed.includes(null)) return false
  const paths = changed.flatMap((names) => names?.split('\0') ?? []).filter((path) => path !== '')
  const states = paths.map(async (path) => {
    const before = await askGit(folder, ['show', `${base}:./${path}`])
    const now = await readPackage(join(folder, path))
    const [old, own] = [before ?? '', now].map((text) => scriptsBehind(line, scriptsIn(text)))
    return isDeepStrictEqual(old, own)
  })
  return (await Promise.all(states)).every(Boolean)
}
