import { type BigIntStats, constants } from 'node:fs'
import { lstat, readdir, readFile, readlink } from 'node:fs/promises'
import { orIfMissing } from '../../../node/files'
import { nameOf, placeIn } from './file-names'

/** A file or a link, which holds where it leads to. Null where there is none. */
export type Content = {
  readonly bytes: Buffer
  /** With its kind, as both git and the disk tell it. */
  readonly mode: number
} | null

export interface Found {
  readonly content: Content
  /** What stands where the file, or a folder above it, would have to be: a folder, a file or a link. */
  readonly obstacle: string | null
  /** Becomes another one with every change. */
  readonly stamp: string
}

const NOTHING: Found = { content: null, obstacle: null, stamp: '' }

export const isLink = (content: Content) =>
  content !== null && (content.mode & constants.S_IFMT) === constants.S_IFLNK

export const isProgram = (content: Content) => content !== null && (content.mode & 0o100) !== 0

/** Some systems know no links: what was one is a file there. */
export const isSame = (was: Content, now: Content) =>
  was === null || now === null
    ? was === now
    : was.bytes.equals(now.bytes) && (isLink(was) || !isLink(now))

export const isEqual = (one: Content, other: Content) =>
  isSame(one, other) && isSame(other, one) && (isLink(one) || isProgram(one) === isProgram(other))

/**
 * Answers what stands at a path below a folder as git sees it: behind a link there is nothing. Some disks find a file
 * also by names that differ in their case; who asks for an exact one doesn't.
 */
export function lookIn(folder: string) {
  const known = new Map<string, Promise<string | null>>()

  async function obstacleAt(path: string): Promise<string | null> {
    const above = await obstacleAbove(path)
    if (above !== null) return above
    const info = await orIfMissing(lstat(placeIn(folder, path)), null)
    return info === null || info.isDirectory() ? null : path
  }

  function obstacleAbove(path: string): Promise<string | null> {
    const parent = path.slice(0, Math.max(0, path.lastIndexOf('/')))
    if (parent === '') return Promise.resolve(null)
    const found = known.get(parent) ?? obstacleAt(parent)
    known.set(parent, found)
    return found
  }

  return async (path: string, isExact = false): Promise<Found> => {
    const obstacle = await obstacleAbove(path)
    if (obstacle !== null) return { ...NOTHING, obstacle }
    if (isExact && !(await isListed(folder, path))) return NOTHING
    const place = placeIn(folder, path)
    const info = await orIfMissing(lstat(place, { bigint: true }), null)
    if (info === null) return NOTHING
    if (!info.isFile() && !info.isSymbolicLink()) return { ...NOTHING, obstacle: path }
    const bytes = info.isFile()
      ? await readFile(place)
      : await readlink(place, { encoding: 'buffer' })
    return { content: { bytes, mode: Number(info.mode) }, obstacle: null, stamp: stampIn(info) }
  }
}

const stampIn = ({ ino, size, mtimeNs, mode }: BigIntStats) => [ino, size, mtimeNs, mode].join(' ')

/** The same of a file alone, without reading it. */
export async function stampOf(place: string | Buffer): Promise<string> {
  const info = await orIfMissing(lstat(place, { bigint: true }), null)
  return info === null ? '' : stampIn(info)
}

async function isListed(folder: string, path: string): Promise<boolean> {
  const parts = path.split('/')
  for (const [depth, part] of parts.entries()) {
    const place = depth === 0 ? folder : placeIn(folder, parts.slice(0, depth).join('/'))
    const names = await orIfMissing(readdir(place, { encoding: 'buffer' }), [])
    if (!names.some((name) => nameOf(name) === part)) return false
  }
  return true
}

/**
 * What would stay in a folder once some files have left it: whole folders where none of them is in it.
 *
 * @param leaving with the folders that these files are in
 */
export async function stayingIn(
  folder: string,
  path: string,
  leaving: ReadonlySet<string>,
): Promise<readonly string[]> {
  const place = placeIn(folder, path)
  const reading = readdir(place, { encoding: 'buffer', withFileTypes: true })
  const entries = await orIfMissing(reading, null)
  // A pipe, for one.
  if (entries === null) return [path]
  const staying: string[] = []
  for (const entry of entries) {
    const inner = `${path}/${nameOf(entry.name)}`
    const isLeaving = leaving.has(inner)
    if (entry.isDirectory()) {
      const within = await stayingIn(folder, inner, leaving)
      if (isLeaving) staying.push(...within)
      else if (within.length > 0) staying.push(inner)
    } else if (!isLeaving) staying.push(inner)
  }
  return staying
}
