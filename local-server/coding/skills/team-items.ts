import { basename, dirname } from 'node:path/posix'
import { readFrontMatter } from '../../store/skills'
import { git } from '../../workbench/git/git'
import type { LibraryItem } from '../../../shared/answers/coding/skills'

/** Something that a team shares in a repository. */
export interface TeamItem extends Pick<LibraryItem, 'kind' | 'name' | 'description' | 'path'> {}

const MOST_ITEMS = 500

/** Told by where they lie: a skill has a folder to itself, whatever it is called. */
function kindOf(path: string): TeamItem['kind'] | null {
  if (/(^|\/)SKILL\.md$/i.test(path)) return 'skill'
  if (/(^|\/)instructions\/.+\.md$/i.test(path)) return 'instructions'
  return /(^|\/)workflows\/.+\.md$/i.test(path) ? 'workflow' : null
}

export async function itemsAt(folder: string, revision: string): Promise<readonly TeamItem[]> {
  const items: TeamItem[] = []
  for (const path of await pathsAt(folder, revision)) {
    const kind = kindOf(path)
    if (kind !== null && items.length < MOST_ITEMS) {
      items.push({ kind, path, ...aboutOf(path, await textAt(folder, revision, path)) })
    }
  }
  return items
}

export const textAt = (folder: string, revision: string, path: string) =>
  git(folder, ['show', `${revision}:${path}`])

/** A skill brings the files beside it along. */
export async function filesOf(folder: string, revision: string, { kind, path }: TeamItem) {
  if (kind !== 'skill' || dirname(path) === '.') return [path]
  const home = `${dirname(path)}/`
  return (await pathsAt(folder, revision)).filter((one) => one.startsWith(home))
}

async function pathsAt(folder: string, revision: string) {
  const listed = await git(folder, ['ls-tree', '-r', '-z', '--name-only', revision])
  return listed.split('\0').filter((path) => path !== '')
}

/** As its first lines say, or its heading and the sentence below it. */
function aboutOf(path: string, text: string) {
  const { field, body } = readFrontMatter(text)
  const lines = body.split('\n').map((line) => line.trim())
  const heading = lines.find((line) => line.startsWith('# '))?.slice(2)
  const first = lines.find((line) => line !== '' && !line.startsWith('#'))
  const file = basename(path, '.md')
  return {
    name: field('name') || heading || (/^skill$/i.test(file) ? basename(dirname(path)) : file),
    description: field('description') || first?.replace(/^(?:[-*]|\d+\.) /, '') || '',
  }
}
