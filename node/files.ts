import { constants, readFileSync, renameSync } from 'node:fs'
import {
  chmod,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  stat,
  statfs,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, extname, isAbsolute, join, posix, relative, sep } from 'node:path'
import { draftBeside, makeFolder, putWhole } from './drafts'
import { errorCode, isMissing, retryOnTransientLock } from './fs-retry'
import { setAside, setFolderAside } from './set-aside'
import { plainName } from '../shared/text/plain-name'
import { shortNameParts } from '../shared/text/short-name'

/** For what lies among a person's own files: their system takes off what they don't want. */
export const OPEN_TO_ALL = 0o666

/**
 * A person's file, or one of the server's. Links and rights stay.
 *
 * @param mode for a new file that is not the server's alone, and the folders that it needs
 */
export async function writeWhole(path: string, content: string | Buffer, mode?: number) {
  const target = await orIfMissing(realpath(path), path)
  const known = await orIfMissing(stat(target), null)
  if (!known) await makeFolder(dirname(target), mode === undefined ? 0o700 : 0o777)
  await putWhole(target, content, {
    mode: mode ?? known?.mode,
    async place(draft, path) {
      // What new files may be is no matter here: others can depend on reading this one.
      if (known && mode === undefined) await chmod(draft, known.mode).catch(() => undefined)
      await rename(draft, path)
    },
  })
}

export const writeJson = (path: string, value: unknown) =>
  writeWhole(path, `${JSON.stringify(value, null, 1)}\n`)

/**
 * The parsed file, or undefined where there is none. A file that cannot be read is no empty one: the
 * next save would end what it holds. One that does not parse is set aside.
 *
 * Thousands of small files are read at a start, which takes a tenth of the time without a queue.
 */
export function readJsonFile(path: string): unknown {
  const text = readTextOf(path)
  if (text === null) {
    // It would keep the file from ever being written.
    setFolderAside(path)
    return undefined
  }
  try {
    const value: unknown = JSON.parse(text)
    return value
  } catch (error) {
    console.error(`${path} is damaged and was set aside:`, error)
    setAside(path)
    return undefined
  }
}

export const namesIn = (folder: string): Promise<readonly string[]> =>
  orIfMissing(readdir(folder), [])

/** What a reading brings, or `none` where there is nothing to read. Other failures stay failures. */
export const orIfMissing = <T, U>(reading: Promise<T>, none: U): Promise<T | U> =>
  reading.catch((error: unknown) => {
    if (isMissing(error)) return none
    throw error
  })

/** A file's text, or null where there is none. A folder in its place, as some containers make them, is none. */
export function readTextOf(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (isMissing(error) || errorCode(error) === 'EISDIR') return null
    throw error
  }
}

/** Windows has no such pipes, and Node no such word there, which then counts as nothing. */
const AT_ONCE = constants.O_RDONLY | constants.O_NONBLOCK

/**
 * Reads a file from a folder that may hold anything. A pipe reads as empty: to wait until somebody writes into it
 * would keep all others waiting who read something.
 */
export const readForeign = (path: string): Promise<Buffer> => readFile(path, { flag: AT_ONCE })

export const isFile = (path: string) =>
  stat(path).then(
    (info) => info.isFile(),
    () => false,
  )

export const isFolder = (path: string) =>
  stat(path).then(
    (info) => info.isDirectory(),
    () => false,
  )

/** Whether an id from outside may name a file or a folder. */
export const isSafeName = (value: string) =>
  /^[\w.-]{1,128}$/.test(value) && value !== '.' && value !== '..'

/** Names of devices on Windows, whatever ending they have. */
const DEVICE = /^(?:con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³]|conin\$|conout\$)(?=\s*(?:\.|$))/i

/** Its programs can neither open nor delete a file with any other name. */
const openOnWindows = (name: string) => name.replace(/[. ]+$/, '').replace(DEVICE, '$&-')

/** A file's name as somebody gave it, in a form that every file system takes. */
export function plainFileName(given: string, platform: NodeJS.Platform = process.platform) {
  const name = plainName(posix.basename(given.replaceAll('\\', '/')))
    .replaceAll(/[\p{Cc}<>:"|?*]+/gu, '-')
    .trim()
  const short = shortNameParts(name).join('')
  const whole = platform === 'win32' ? openOnWindows(short) : short
  return /^\.*$/.test(whole) ? 'file' : whole
}

/** A title as the name of a file or folder. No part of it leads elsewhere, and a dot before it would hide what it names. */
export const fileNameFor = (title: string) =>
  plainFileName(title.replaceAll(/[/\\]/g, '-').replace(/^\.+/, ''))

/** notes.md, notes-2.md, notes-3.md, ... */
function numbered(name: string, number: number) {
  if (number === 1) return name
  const stem = basename(name, extname(name)).replace(/(?<=.)\.(?:cdoc|tar)$/, '')
  return `${stem}-${number}${name.slice(stem.length)}`
}

/** The name, with a number where others have it already. */
export function freeName(name: string, others: readonly string[]) {
  const taken = new Set(others)
  let number = 1
  while (taken.has(numbered(name, number))) number += 1
  return numbered(name, number)
}

/** Writes a new file, beside one that has the name already. Answers its path. */
export async function writeBeside(path: string, content: string | Buffer): Promise<string> {
  await makeFolder(dirname(path))
  for (let number = 1; ; number += 1) {
    const free = join(dirname(path), numbered(basename(path), number))
    // Only the disk knows which names are the same there, and who else is writing.
    const isTaken = await writeFile(free, '', { flag: 'wx', mode: 0o600 }).then(
      () => false,
      (error: NodeJS.ErrnoException) => {
        if (error.code === 'EEXIST') return true
        throw error
      },
    )
    if (isTaken) continue
    try {
      await writeWhole(free, content)
      return free
    } catch (error) {
      await rm(free, { force: true })
      throw error
    }
  }
}

/**
 * The file that a path from outside means below a folder, or null when it leads out of it or to the
 * folder itself: by its own text, or through a link that lies in the folder.
 */
export async function inside(folder: string, path: string): Promise<string | null> {
  if (path.includes('\0')) return null
  const target = join(folder, path)
  if (relative(folder, target) === '' || !holds(folder, target)) return null
  const home = await realpath(folder).catch(() => null)
  if (home === null) return target
  return holds(home, await realOrParent(target)) ? target : null
}

/** Whether a way from a folder, as `relative` answers it, leads to that folder or into it. */
export const leadsInside = (way: string): boolean =>
  way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)

const holds = (folder: string, path: string) => leadsInside(relative(folder, path))

/** Where a path really lies; of one that is not there yet, where its nearest parent does. */
async function realOrParent(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : realOrParent(parent)
  }
}

/**
 * Deletes folders, or none of them: Windows keeps a file that a program has open, and would let all others go. It
 * renames no such folder.
 */
export async function removeFolders(folders: readonly string[]): Promise<void> {
  for (const folder of folders) await checkNobodyHolds(folder)
  for (const folder of folders) await rm(folder, { recursive: true, force: true })
}

async function checkNobodyHolds(folder: string): Promise<void> {
  const aside = draftBeside(folder)
  let isAside = false
  await orIfMissing(
    retryOnTransientLock(() => {
      if (!isAside) renameSync(folder, aside)
      isAside = true
      renameSync(aside, folder)
    }),
    undefined,
  )
}

/** Programs leave folders behind that nobody may look into or write to, as some caches are. */
export async function removeClosed(folder: string): Promise<void> {
  const remove = () => rm(folder, { recursive: true, force: true, maxRetries: 3 })
  await remove().catch(async (error: unknown) => {
    if (errorCode(error) !== 'EACCES') throw error
    await openAll(folder)
    await remove()
  })
}

async function openAll(folder: string): Promise<void> {
  await chmod(folder, 0o700)
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await openAll(join(folder, entry.name))
  }
}

const LEAST_ROOM = 64 * 1024 * 1024
/** It lies on the disk, where the usual one may be kept in memory. */
const ROOMY = '/var/tmp'

/** Wherever one of these programs may have left something behind. */
export const temporaryFolders = (): readonly string[] => [tmpdir(), ROOMY]

/** A full temporary folder says nothing of the disk where people work. */
export async function temporaryFolder(): Promise<string> {
  const { bavail, bsize } = await statfs(tmpdir())
  return bavail * bsize < LEAST_ROOM && (await isFolder(ROOMY)) ? ROOMY : tmpdir()
}

/** Everybody on a machine reads what lies in its temporary folder: this one is the person's alone, and goes again. */
export async function inPassingFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(await temporaryFolder(), 'brisel-work-'))
  try {
    return await work(folder)
  } finally {
    // A program that was ended may still write in it.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch((error: unknown) =>
      console.error(`${folder} could not be removed:`, error),
    )
  }
}
