import { randomBytes } from 'node:crypto'
import { existsSync, linkSync, renameSync, statSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

const asideOf = (path: string) => `${path}.aside-${randomBytes(4).toString('hex')}`

/** For what nobody can read before it is written anew: it may still be worth something to its person. */
export const setAside = (path: string): void => renameSync(path, asideOf(path))

/** The same for a file that is replaced next. Until then it keeps its place: that can fail, or be cut off. */
export function keepAside(path: string): void {
  const aside = asideOf(path)
  try {
    linkSync(path, aside)
  } catch {
    // Some disks know no links.
    renameSync(path, aside)
  }
}

export const isSetAside = (path: string): boolean => /\.aside-[\da-f]{8}$/.test(path)

/** A folder that lies where a file belongs, as some containers make them, is set aside as it is. */
export function setFolderAside(path: string): void {
  // Below a file there is nothing either, which only one of both can say.
  const info = existsSync(path) ? statSync(path, { throwIfNoEntry: false }) : undefined
  if (info?.isDirectory()) setAside(path)
}

/** Takes away what was set aside, where it may hold secrets. A folder stays. */
export async function removeSetAside(path: string): Promise<void> {
  const name = basename(path)
  // Older servers called it damaged.
  const isAside = (one: string) => one.startsWith(`${name}.aside-`) || one === `${name}.damaged`
  for (const found of (await readdir(dirname(path)).catch(() => [])).filter(isAside)) {
    await rm(join(dirname(path), found), { force: true }).catch(() => undefined)
  }
}
