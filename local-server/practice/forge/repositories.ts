import { randomUUID } from 'node:crypto'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { inPassingFolder, isFolder } from '../../../node/files'
import { NOBODY } from '../../workbench/git/bring-changes'
import { git } from '../../workbench/git/git'
import type { GitSetting } from '../../workbench/git/settings'
import { SEEDS } from './seeds'
import type { Seed } from './seeds'
import { WEB } from './web'

export interface Repository {
  /** With its owner. */
  readonly name: string
  /** Where it lies, without files of its own. */
  readonly path: string
  readonly cloneUrl: string
  readonly webUrl: string
}

/** The repositories of the practice GitHub. */
export interface Repositories {
  readonly all: () => Promise<readonly Repository[]>
  /** Null for an address that leads elsewhere. */
  readonly at: (address: string) => Promise<Repository | null>
  /** The setting with which git turns their addresses into places on this disk. */
  readonly way: GitSetting
  /** The same, once there is something at the end of it. */
  readonly wayTo: (address: string) => Promise<GitSetting>
}

export const DEFAULT_BRANCH = 'main'

export function openRepositories(folder: string): Repositories {
  const known = SEEDS.map((seed) => {
    const webUrl = `${WEB}/${seed.name}`
    const path = join(folder, `${seed.name}.git`)
    return { seed, repository: { name: seed.name, path, webUrl, cloneUrl: `${webUrl}.git` } }
  })
  let made: Promise<unknown> | undefined
  /** Made when somebody first asks: most people never do. */
  const all = async () => {
    made ??= Promise.all(known.map(({ seed, repository }) => plant(seed, repository)))
    await made.catch((error: unknown) => {
      made = undefined
      throw error
    })
    return known.map(({ repository }) => repository)
  }
  const way: GitSetting = [`url.${folder}/.insteadOf`, `${WEB}/`]
  const at = async (address: string) => {
    const wanted = plainAddress(address)
    if (!wanted.startsWith(`${WEB}/`)) return null
    return (await all()).find(({ webUrl }) => plainAddress(webUrl) === wanted) ?? null
  }
  return {
    all,
    at,
    way,
    async wayTo(address) {
      await at(address)
      return way
    },
  }
}

/** One repository has several addresses. */
const plainAddress = (address: string) =>
  address
    .trim()
    .replace(/^(?:ssh:\/\/)?git@([^:/]+)[:/]/i, 'https://$1/')
    .replace(/\/+$/, '')
    .replace(/\.git$/i, '')
    .toLowerCase()

async function plant({ files }: Seed, { path }: Repository) {
  if (await isFolder(path)) return
  const draft = join(dirname(path), `.new-${randomUUID()}`)
  const work = join(draft, 'work')
  for (const [name, text] of files) {
    await mkdir(dirname(join(work, name)), { recursive: true })
    await writeFile(join(work, name), text)
  }
  try {
    await git(work, ['init', '--quiet', `--initial-branch=${DEFAULT_BRANCH}`])
    await git(work, ['add', '--all', '--force'])
    await git(work, ['commit', '--quiet', '--no-verify', '--message=Begin'], { env: NOBODY })
    await git(draft, ['clone', '--quiet', '--bare', work, 'bare'])
    await rename(join(draft, 'bare'), path)
  } finally {
    await rm(draft, { recursive: true, force: true })
  }
}

/** Puts the files of one revision into a folder, for as long as somebody works with them. */
export const withCheckout = <T>(
  { path }: Repository,
  revision: string,
  work: (folder: string) => Promise<T>,
): Promise<T> =>
  inPassingFolder(async (folder) => {
    await git(path, ['clone', '--quiet', '--shared', '--no-checkout', path, folder])
    await git(folder, ['checkout', '--quiet', '--detach', revision])
    return work(folder)
  })
