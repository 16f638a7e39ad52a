import { randomBytes } from 'node:crypto'
import { mkdir, readFile, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'

/** Readers see the old file or the new one, never half of either. */
export async function writeWhole(path: string, content: string | Buffer) {
  const draft = `${path}.tmp-${randomBytes(6).toString('hex')}`
  await mkdir(dirname(path), { recursive: true, mode: 0o700 })
  try {
    await writeFile(draft, content, { mode: 0o600 })
    await rename(draft, path)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}

export const writeJson = (path: string, value: unknown) =>
  writeWhole(path, `${JSON.stringify(value, null, 1)}\n`)

/** The parsed file, or undefined where there is none that parses. */
export async function readJsonFile(path: string): Promise<unknown> {
  try {
    const value: unknown = JSON.parse(await readFile(path, 'utf8'))
    return value
  } catch {
    return undefined
  }
}

/** Whether an id from outside may name a file or a folder. */
export const isSafeName = (value: string) =>
  /^[\w.-]{1,128}$/.test(value) && value !== '.' && value !== '..'

/**
 * The file that a path from outside means below a folder, or null when it leads out of it: by its
 * own text, or through a link that lies in the folder.
 */
export async function inside(folder: string, path: string): Promise<string | null> {
  if (path.includes('\0')) return null
  const target = join(folder, path)
  if (!holds(folder, target)) return null
  const home = await realpath(folder).catch(() => null)
  if (home === null) return target
  return holds(home, await realOrParent(target)) ? target : null
}

function holds(folder: string, path: string) {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** Where a path really lies; of one that is not there yet, where its nearest parent does. */
async function realOrParent(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : realOrParent(parent)
  }
}

/** Runs tasks one after the other; a failed one does not stop the next. */
export function oneAtATime() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(task: () => Promise<T>): Promise<T> => {
    const run = last.then(task, task)
    last = run.catch(() => undefined)
    return run
  }
}
