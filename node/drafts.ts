import { randomBytes } from 'node:crypto'
import { execFile } from 'node:child_process'
import { closeSync, fsyncSync, mkdirSync, openSync } from 'node:fs'
import {
  copyFile,
  cp,
  lstat,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { retryOnTransientLock, type RetryOptions } from './fs-retry'

/** Older versions put the name of the file and the number of the program before it. */
const DRAFT = /^(?:.+\.tmp-\d+|\.tmp)-[\da-f]{12}$/

/** Drafts of a writer that died. Younger ones may belong to a writer at work. */
const ABANDONED_AFTER_MS = 300_000

/** Nobody writes there, and they can hold more folders than all else together. */
const NOT_OURS: readonly string[] = ['node_modules', '.git']

/** Where the new content of a file lies until it is whole. Names may be as long as names can be. */
export const draftBeside = (path: string) =>
  join(dirname(path), `.tmp-${randomBytes(6).toString('hex')}`)

interface Placing {
  readonly mode?: number
  readonly place?: (draft: string, path: string) => void | Promise<void>
  readonly retry?: RetryOptions
}

/** Readers see the old file or the new one, never half of either, and so does who starts after a power cut. */
export async function putWhole(
  path: string,
  content: string | Uint8Array,
  { mode = 0o600, place = rename, retry }: Placing = {},
): Promise<void> {
  const draft = draftBeside(path)
  try {
    // A rename may reach the disk before the content does, and a power cut would leave nothing.
    await writeFile(draft, content, { mode, flag: 'wx', flush: true })
    await retryOnTransientLock(() => place(draft, path), retry)
  } catch (error) {
    await rm(draft, { force: true }).catch(() => undefined)
    throw error
  }
  await settleFolder(dirname(path))
}

/** Makes a folder with all above it that are missing, in a way that a power cut doesn't undo. */
export async function makeFolder(folder: string, mode = 0o700) {
  const first = await mkdir(folder, { recursive: true, mode })
  for (const parent of parentsOfMade(folder, first)) await flushFolder(parent)
}

export function makeFolderSync(folder: string) {
  const first = mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (const parent of parentsOfMade(folder, first)) flushFolderSync(parent)
}

/** The folders that have a new one in them, where `first` is the uppermost that was made. */
function parentsOfMade(folder: string, first: string | undefined): readonly string[] {
  if (first === undefined) return []
  const parent = dirname(folder)
  return folder.length > first.length ? [parent, ...parentsOfMade(parent, first)] : [parent]
}

/** Only after this does a power cut leave what a folder lists, or what was added to a file. */
export const flushFolder = (folder: string) => flush(folder, 'r')
export const flushFile = (path: string) => flush(path, 'r+')

/** For who answers before anything else can run. */
export function flushFolderSync(folder: string) {
  try {
    const file = openSync(folder, 'r')
    try {
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
  } catch {
    // As in `flush`.
  }
}

/** Copies a file: nobody ever finds half of it under its name. */
export async function copyFileWhole(from: string, to: string) {
  await makeFolder(dirname(to))
  const draft = draftBeside(to)
  try {
    await copyFile(from, draft)
    await flushFile(draft)
    await rename(draft, to)
  } catch (error) {
    await rm(draft, { force: true }).catch(() => undefined)
    throw error
  }
  await flushFolder(dirname(to))
}

/** Servers leave sockets and pipes where they run. The runtime copies no folder that holds one. */
export async function canBeCopied(path: string): Promise<boolean> {
  const info = await lstat(path)
  return info.isFile() || info.isDirectory() || info.isSymbolicLink()
}

/** Copies a folder so that a power cut can't take it any more: whoever has it may remove the other. */
export async function copyWhole(from: string, to: string) {
  await cp(from, to, { recursive: true, verbatimSymlinks: true, filter: canBeCopied })
  for (const entry of await readdir(to, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    if (entry.isFile()) await flushFile(path)
    else if (entry.isDirectory()) await flushFolder(path)
  }
  await flushFolder(to)
  await flushFolder(dirname(to))
}

const LONGEST_FLUSH_MS = 10_000

/**
 * The same for all that another program has made, as git does not flush what it checks out: file by file
 * that would take minutes. Windows has nothing for it, and a busy disk need not keep anybody waiting.
 */
export async function flushDisk(folder: string) {
  if (process.platform === 'win32') return
  const limit = { timeout: LONGEST_FLUSH_MS }
  await promisify(execFile)('sync', ['-f', folder], limit).catch(() => undefined)
}

/** It was written already. Windows can't flush a folder, some network drives nothing at all. */
async function flush(path: string, flags: string) {
  const handle = await open(path, flags).catch(() => null)
  await handle?.sync().catch(() => undefined)
  await handle?.close()
}

const lastSwept = new Map<string, number>()

/** After a file was put in place: flushes its folder, and now and then sweeps it. Never fails. */
async function settleFolder(folder: string) {
  await flushFolder(folder)
  await sweepFolder(folder)
}

export async function sweepFolder(folder: string) {
  const now = Date.now()
  if (now - (lastSwept.get(folder) ?? 0) < ABANDONED_AFTER_MS) return
  lastSwept.set(folder, now)
  await removeDrafts(folder, await readdir(folder).catch(() => []), now - ABANDONED_AFTER_MS)
}

/**
 * A killed program leaves drafts behind, and a draft of the settings holds keys. Takes away all that are
 * older than this program, also in the folders below, but not behind links.
 */
export async function removeDraftsBelow(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const files = entries.filter((entry) => entry.isFile()).map(({ name }) => name)
  await removeDrafts(folder, files, performance.timeOrigin)
  for (const entry of entries) {
    const isOurs = entry.isDirectory() && !NOT_OURS.includes(entry.name)
    if (isOurs) await removeDraftsBelow(join(folder, entry.name))
  }
}

async function removeDrafts(folder: string, names: readonly string[], before: number) {
  for (const name of names.filter((one) => DRAFT.test(one))) {
    const path = join(folder, name)
    const isOld = await stat(path).then(
      ({ mtimeMs }) => mtimeMs < before,
      () => false,
    )
    if (isOld) await rm(path, { force: true }).catch(() => undefined)
  }
}
