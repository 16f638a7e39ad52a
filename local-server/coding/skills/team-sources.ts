import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { SkillSource } from '../../../shared/answers/coding/skills'
import { isFolder } from '../../../node/files'
import { oneAtATime } from '../../../shared/queues'
import type { Collection, Item } from '../../../node/collection'
import { isAddress } from '../../workbench/git/address'
import { AS_WRITTEN_HERE } from '../../workbench/git/compare'
import { askGit, git } from '../../workbench/git/git'
import { withSettings } from '../../workbench/git/settings'
import type { GitSetting } from '../../workbench/git/settings'
import { reasonOf, Refusal } from '../../workbench/refusal'
import { shortened } from '../../workbench/tools/command'
import { itemsAt } from './team-items'
import type { TeamItem } from './team-items'

/** A repository from which a team takes skills. What is used changes only when somebody says so. */
export interface TeamSource
  extends Item, Omit<SkillSource, 'update_available' | 'item_count' | 'enabled_project_count'> {
  readonly items: readonly TeamItem[]
}

export interface TeamSources {
  readonly all: () => readonly TeamSource[]
  /** Refuses where there is none. */
  readonly get: (id: string) => TeamSource
  readonly add: (wish: SourceWish) => Promise<TeamSource>
  /** Looks for something newer, and uses none of it. */
  readonly refresh: (id: string) => Promise<TeamSource>
  readonly apply: (id: string) => Promise<TeamSource>
  readonly remove: (id: string) => Promise<void>
  /** Where its files are, as git keeps them. */
  readonly folderOf: (source: Pick<TeamSource, 'id'>) => string
}

interface SourceWish {
  readonly name: string
  readonly repository: string
  readonly branch: string
}

const LONGEST_DIFF = 40_000

export function openTeamSources(
  records: Collection<TeamSource>,
  folder: string,
  wayTo: (address: string) => Promise<GitSetting>,
): TeamSources {
  const inTurn = oneAtATime()
  const folderOf = ({ id }: Pick<TeamSource, 'id'>) => join(folder, id)
  const get = (id: string) => {
    const source = records.get(id)
    if (!source) throw new Refusal(404, 'This source is not there any more.')
    return source
  }

  /** Answers with the newest commit of the branch. */
  async function fetchInto(home: string, { repository, branch }: SourceWish) {
    const env = withSettings(await wayTo(repository))
    const what = ['--no-tags', '--depth=1', '--', repository, `refs/heads/${branch}`]
    await git(home, ['fetch', '--quiet', ...what], { env })
    const revision = (await git(home, ['rev-parse', 'FETCH_HEAD'])).trim()
    // Git throws away what nothing refers to.
    await git(home, ['update-ref', `refs/brisel/${revision}`, revision])
    return revision
  }

  return {
    all: () => records.all(),
    get,
    folderOf,
    add: (wish) =>
      inTurn(async () => {
        await checkWish(wish)
        const id = randomUUID()
        const home = folderOf({ id })
        await mkdir(home, { recursive: true, mode: 0o700 })
        try {
          await git(home, ['init', '--quiet', '--bare'])
          const revision = await fetchInto(home, wish)
          const revisions = { current_revision: revision, available_revision: revision }
          const items = await itemsAt(home, revision)
          return await records.put({ id, ...wish, ...revisions, items, diff: '', error: null })
        } catch (error) {
          await rm(home, { recursive: true, force: true })
          throw error
        }
      }),
    refresh: (id) =>
      inTurn(async () => {
        const source = get(id)
        const home = folderOf(source)
        try {
          const available = await fetchInto(home, source)
          const what = [...AS_WRITTEN_HERE, source.current_revision, available]
          const diff = shortened(await git(home, ['diff', ...what]), LONGEST_DIFF)
          return await records.put({ ...source, available_revision: available, diff, error: null })
        } catch (error) {
          return records.put({ ...source, error: reasonOf(error) })
        }
      }),
    apply: (id) =>
      inTurn(async () => {
        const source = get(id)
        const items = await itemsAt(folderOf(source), source.available_revision)
        const current_revision = source.available_revision
        return records.put({ ...source, current_revision, items, diff: '', error: null })
      }),
    remove: (id) =>
      inTurn(async () => {
        const source = get(id)
        await records.remove((one) => one.id === source.id)
        await rm(folderOf(source), { recursive: true, force: true })
      }),
  }
}

async function checkWish({ repository, branch }: SourceWish) {
  const isMissing = isAbsolute(repository) && !(await isFolder(repository))
  if (isMissing || !isAddress(repository)) {
    throw new Refusal(400, `“${repository}” is neither the address of a repository nor a folder.`)
  }
  if ((await askGit('/', ['check-ref-format', `refs/heads/${branch}`])) === null) {
    throw new Refusal(400, `“${branch}” can’t be the name of a branch.`)
  }
}
