import { copyFile, cp, lstat, readlink, realpath, symlink } from 'node:fs/promises'
import { dirname, join, relative, resolve, toNamespacedPath } from 'node:path'
import { isFile, leadsInside } from './files'

const real = (path: string) => realpath(path).catch(() => path)

/** The same place in another folder, for one that lies in the first, by whatever way it is named. */
export async function moved(place: string, from: string, to: string) {
  const ways = [relative(from, place), relative(await real(from), await real(place))]
  const way = ways.find(leadsInside)
  return way === undefined ? place : join(to, way)
}

/**
 * Windows lets few people make links, but everybody junctions. These hold whole paths, and would lead
 * from the copy into the person's own folder.
 */
export async function copyWithJunctions(
  from: string,
  to: string,
  targetFor: (place: string) => Promise<string>,
  isWanted: (path: string) => boolean = () => true,
) {
  const links: string[] = []
  async function isOwn(path: string) {
    if (!isWanted(path)) return false
    const isLink = (await lstat(path)).isSymbolicLink()
    // On Windows Node tells it with `\\?\` before it.
    if (isLink) links.push(relative(toNamespacedPath(from), toNamespacedPath(path)))
    return !isLink
  }
  await cp(from, to, { recursive: true, preserveTimestamps: true, filter: isOwn })
  for (const way of links) {
    const [link, place] = [join(from, way), join(to, way)]
    const target = resolve(dirname(link), await readlink(link))
    if (await isFile(link)) await copyFile(link, place)
    else await symlink(await targetFor(target), place, 'junction')
  }
}
