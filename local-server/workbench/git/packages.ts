import { copyFile, cp, lstat, readlink, rename, rm, symlink } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { isFile, isFolder } from '../../../node/files'
import { runToItsEnd } from '../tools/command'
import { askGit } from './git'

const PACKAGES = 'node_modules'

async function installedPackages(root: string): Promise<readonly string[]> {
  const untracked = ['ls-files', '--others', '--directory', '-z']
  const found = ((await askGit(root, untracked)) ?? '').split('\0')
  return found
    .map((path) => path.replace(/\/$/, ''))
    .filter((path) => path.split('/').at(-1) === PACKAGES)
}

/** Copies what is installed in the person's folder and missing in the task's. */
export async function copyPackages(root: string, tree: string, signal: AbortSignal) {
  for (const path of await installedPackages(root)) {
    await copyOnce(root, tree, path, signal)
  }
}

/** They take most of the room, and come back when somebody goes on with the task. */
export async function dropPackages(tree: string) {
  for (const path of await installedPackages(tree)) {
    await rm(join(tree, path), { recursive: true, force: true })
  }
}

/** Half a copy of a killed server is begun anew. */
async function copyOnce(root: string, tree: string, path: string, signal: AbortSignal) {
  const [from, to] = [join(root, path), join(tree, path)]
  if (await isFolder(to)) return
  const draft = `${to}.new`
  await rm(draft, { recursive: true, force: true })
  if (process.platform === 'win32') {
    await copyWithJunctions(from, draft, (place) => moved(place, root, tree))
  } else {
    // Thirty times as fast as Node's own, for the many small files that packages are.
    const { code, output } = await runToItsEnd(['cp', '-RpP', from, draft], dirname(from), signal)
    if (code !== 0) throw new Error(output)
  }
  await rename(draft, to)
}

/** The same place in another folder, for one that lies in the first. */
function moved(place: string, from: string, to: string) {
  const way = relative(from, place)
  return way.startsWith('..') || isAbsolute(way) ? place : join(to, way)
}

/**
 * Windows lets few people make links, but everybody junctions. These hold whole paths, and would lead
 * from the copy into the person's own folder.
 *
 * @internal
 */
export async function copyWithJunctions(
  from: string,
  to: string,
  targetFor: (place: string) => string,
) {
  const links: string[] = []
  async function isOwn(path: string) {
    const isLink = (await lstat(path)).isSymbolicLink()
    if (isLink) links.push(path)
    return !isLink
  }
  await cp(from, to, { recursive: true, filter: isOwn })
  for (const link of links) {
    const place = join(to, relative(from, link))
    const target = resolve(dirname(link), await readlink(link))
    if (await isFile(link)) await copyFile(link, place)
    else await symlink(targetFor(target), place, 'junction')
  }
}
