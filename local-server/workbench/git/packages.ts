import { rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { inside, isFolder } from '../../../node/files'
import { copyWithJunctions, moved } from '../../../node/junctions'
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
  const [from, to] = [join(root, path), await inside(tree, path)]
  // A task's own programs may have put a link there, which leads elsewhere.
  if (to === null || (await isFolder(to))) return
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
