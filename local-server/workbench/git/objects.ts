import { randomUUID } from 'node:crypto'
import { bytesOf } from './file-names'
import { git, gitBytes } from './git'

/** A file as git keeps it. Its path says how it would lie on the disk here. */
interface Kept {
  readonly id: string
  readonly path: string
}

/** How git says that there is no file. */
export const NONE = '0'
const isNone = ({ id }: Kept) => /^0+$/.test(id)

/** All that are read together stand in the memory at once. */
const TOGETHER = 256

/**
 * Reads files with this system's line ends, and whatever else git does with them on their way to the
 * disk. To ask for each by itself takes a hundred times as long.
 */
export async function readObjects(
  cwd: string,
  files: readonly Kept[],
): Promise<readonly (Buffer | undefined)[]> {
  const prefix = (await git(cwd, ['rev-parse', '--show-prefix'])).trimEnd()
  const found: (Buffer | undefined)[] = []
  for (let at = 0; at < files.length; at += TOGETHER) {
    const part = files.slice(at, at + TOGETHER)
    const there = part.filter((file) => !isNone(file))
    const contents = there.length === 0 ? [] : await readTogether(cwd, prefix, there)
    let next = 0
    for (const file of part) found.push(isNone(file) ? undefined : contents[next++])
  }
  return found
}

async function readTogether(cwd: string, prefix: string, files: readonly Kept[]) {
  // Git tells how long each file is before these changes, so that only a sign of our own parts them.
  const mark = `${randomUUID()}\n`
  const wishes = files.map(({ id, path }) => bytesOf(`${id} ${prefix}${onOneLine(path)}\n`))
  const output = await gitBytes(
    cwd,
    ['cat-file', '--filters', '--buffer', `--batch=${mark.trim()}`],
    { input: Buffer.concat(wishes), mostOutput: Infinity },
  )
  const contents: Buffer[] = []
  let from = output.indexOf(mark)
  while (from !== -1) {
    const next = output.indexOf(mark, from + mark.length)
    const end = next === -1 ? output.length : next
    contents.push(output.subarray(from + mark.length, end - 1))
    from = next
  }
  if (contents.length !== files.length) throw new Error('Git has lost files that it had.')
  return contents
}

/** Only what goes by the names of files could tell. */
const onOneLine = (path: string) => path.replaceAll('\n', ' ')
