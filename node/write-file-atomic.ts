import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { type JsonRecord, parseRecord } from '../shared/json'
import { openQueues } from '../shared/queues'
import { draftBeside, flushFolderSync, putWhole, sweepFolder } from './drafts'
import { readTextOf } from './files'
import type { RetryOptions } from './fs-retry'
import { setAside, setFolderAside } from './set-aside'

/** Whoever changes a file waits for those that are changing it. */
const writing = openQueues()

/**
 * Changes a text file as a whole: `change` gets the current text, or null where there is no file,
 * and answers the new one, or null to leave all as it is. Changes of one file run one after
 * another, so none is lost, and a crash leaves the old text or the new one. The file is readable
 * by its owner alone.
 */
export function updateFileAtomic(
  path: string,
  change: (current: string | null) => string | null,
  options?: RetryOptions,
): Promise<void> {
  return inTurn(path, async () => {
    const text = change(readTextOf(path))
    if (text !== null) await replaceFile(path, text, options)
  })
}

/** The same for an object in JSON, empty where there is none. A damaged one is set aside. */
export function updateRecordAtomic(
  path: string,
  change: (current: JsonRecord) => JsonRecord | null,
): Promise<void> {
  return inTurn(path, async () => {
    const text = readTextOf(path)
    const current = parseRecord(text ?? '')
    const next = change(current ?? {})
    if (next === null) return
    if (text && !current) setAside(path)
    await replaceFile(path, `${JSON.stringify(next, null, 2)}\n`)
  })
}

/**
 * Replaces an account's dotenv, in turn with all other changes of it.
 * @internal
 */
export function writeEnvFileAtomic(
  path: string,
  text: string,
  options?: RetryOptions,
): Promise<void> {
  return inTurn(path, () => replaceFile(path, text, options))
}

/** For the few records that must stand before the caller goes on. Tries once. */
export function replaceFileSync(path: string, content: string | Uint8Array): void {
  withTemporary(path, content, (temporary) => putInPlace(temporary, path))
  flushFolderSync(dirname(path))
  void sweepFolder(dirname(path))
}

export function putInPlace(temporary: string, path: string): void {
  setFolderAside(path)
  renameSync(temporary, path)
}

/** Writes a file of its own beside `path`, for `place` to put there. */
export function withTemporary(
  path: string,
  content: string | Uint8Array,
  place: (temporary: string) => void,
): void {
  const temporary = draftBeside(path)
  try {
    createFileSync(temporary, content)
    place(temporary)
  } finally {
    removeQuietly(temporary)
  }
}

/** Fails where the file exists. What could not be written whole is taken away again. */
export function createFileSync(path: string, content: string | Uint8Array): void {
  const file = openSync(path, 'wx', 0o600)
  try {
    writeFileSync(file, content)
    // A rename may reach the disk before the content does, and a power cut would leave nothing.
    fsyncSync(file)
  } catch (error) {
    removeQuietly(path)
    throw error
  } finally {
    closeSync(file)
  }
}

const inTurn = <T>(path: string, step: () => Promise<T>): Promise<T> =>
  writing.take(resolve(path), step)

const replaceFile = (path: string, text: string, retry?: RetryOptions): Promise<void> =>
  putWhole(path, text, { place: putInPlace, retry })

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // It is in nobody's way, and the next write sweeps it.
  }
}
