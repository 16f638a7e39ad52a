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

/** Puts files beside a page, so that they go along when it is shared. What is newer there stays. */
export async function putBeside(folder: string, files: readonly FileBeside[]): Promise<void> {
  for (const { name, path } of files) {
    const target = await inside(folder, name)
    const [given, known] = await Promise.all(
      [path, target ?? path].map((one) => orIfMissing(stat(one), null)),
    )
    if (!target || !given || (known && known.mtimeMs >= given.mtimeMs)) continue
    await makeFolder(dirname(target))
    await copyFile(path, target, constants.COPYFILE_FICLONE)
  }
}
