import { constants } from 'node:fs'
import { copyFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { makeFolder } from '../../node/drafts'
import { inside, orIfMissing } from '../../node/files'

/** A file that a page shows, by the name under which it does. */
export interface FileBeside {
  readonly name: string
  readonly path: string
}

export async function isThere(folder: string, name: string): Promise<boolean> {
  const path = await inside(folder, name)
  return path !== null && (await orIfMissing(stat(path), null)) !== null
}

/**
 * Puts files beside a page, so that they go along when it is shared. What is newer there stays.
 * @returns those that it has put there
 */
export async function putBeside(
  folder: string,
  files: readonly FileBeside[],
): Promise<readonly FileBeside[]> {
  const put: FileBeside[] = []
  for (const { name, path } of files) {
    const target = await inside(folder, name)
    const [given, known] = await Promise.all(
      [path, target ?? path].map((one) => orIfMissing(stat(one), null)),
    )
    if (!target || !given || (known && known.mtimeMs >= given.mtimeMs)) continue
    await makeFolder(dirname(target))
    await copyFile(path, target, constants.COPYFILE_FICLONE)
    put.push({ name, path })
  }
  return put
}
