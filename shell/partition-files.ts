import { createHash } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Removes what the browser keeps of these lasting partitions. It must not be running. */
export async function removePartitions(
  browserData: string,
  names: readonly string[],
): Promise<void> {
  const folders = names.map((name) =>
    createHash('sha256').update(name).digest('hex').slice(0, 12).toUpperCase(),
  )
  const storage = join(browserData, 'Default', 'Storage', 'ext')
  for (const folder of folders.length > 0 ? await partitionFolders(storage) : [])
    if (folders.some((name) => folder.endsWith(name)))
      await rm(folder, { recursive: true, force: true })
}

/** They lie two folders down: one for the host page's app, and one that the browser names. */
async function partitionFolders(storage: string): Promise<readonly string[]> {
  const inside = async (folder: string) =>
    (await readdir(folder).catch(() => [])).map((name) => join(folder, name))
  const apps = (await Promise.all((await inside(storage)).map(inside))).flat()
  return (await Promise.all(apps.map(inside))).flat()
}
