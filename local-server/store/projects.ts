import { randomUUID } from 'node:crypto'
import { cp, rmdir } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { canBeCopied, makeFolder } from '../../node/drafts'
import { freeName, namesIn, removeFolders } from '../../node/files'
import { isDiskFull } from '../../node/fs-retry'
import { oneAtATime } from '../../shared/queues'
import { openCollection } from '../../node/collection'
import type { Item } from '../../node/collection'
import { isHidden } from '../reading/peoples-files'
import { SKIPPED_FOLDERS } from './folder-listing'
import { copyWithJunctions, moved } from '../../node/junctions'

export interface Project extends Item {
  readonly name: string
  readonly path: string
  readonly createdAt: string
  readonly updatedAt: string
  /** One side of a comparison works here. It is listed nowhere, and goes with the comparison. */
  readonly isHidden?: boolean
  /** The hidden files that the person added in the app, by their ways from its folder. */
  readonly hiddenAdded?: readonly string[]
}

export type ProjectChange =
  | { readonly ok: true; readonly project: Project }
  | { readonly ok: false; readonly reason: 'name' | 'taken' | 'path' }

export interface Projects {
  /** Those that people have made. */
  list(): readonly Project[]
  /** With the hidden ones. */
  all(): readonly Project[]
  /** How often the list changed since the start. */
  changes(): number
  /** By id, else by name. */
  find(idOrName: string): Project | undefined
  /** The project of a task or an artifact. What names none belongs to the general one. */
  of(item: { readonly projectId?: string | null }): Project
  /** It lives in a folder of the person's own, which stays when the project goes. */
  isExternal(project: Project): boolean
  create(name: string, path?: string): Promise<ProjectChange>
  createHidden(name: string): Promise<Project>
  copyFiles(from: Project, to: Project): Promise<void>
  /** Folders of hidden projects of which nothing is known. */
  strayFolders(): Promise<readonly string[]>
  rename(project: Project, name: string): Promise<ProjectChange>
  /** Notes which of the files that the person added are hidden ones. */
  noteAdded(project: Project, files: readonly string[]): Promise<void>
  /** All of their folders or, where a program has one of them open, none. Those that are the person's own stay. */
  removeFolders(projects: readonly Project[]): Promise<void>
  remove(ids: readonly string[]): Promise<void>
}

/** The project of tasks that name none. It is always there. */
export const GENERAL = 'general'
/** Older names of it. The app shows a project that has one as the general project. */
const SHOWN_AS_GENERAL = ['default']

/** The file in a project's folder that tells the agent how to work there. */
export const INSTRUCTIONS = '.vekko/vekko.md'

export async function openProjects(root: string, folder: string): Promise<Projects> {
  const collection = openCollection<Project>(root, 'projects', ['name', 'path'])
  const inTurn = oneAtATime()
  const hidden = join(root, 'sides')
  const all = () => collection.all()
  const find = (key: string) => collection.get(key) ?? all().find(({ name }) => name === key)
  const isExternal = ({ path }: Pick<Project, 'path'>) => ![folder, hidden].includes(dirname(path))
  const nameFault = (name: string, owner?: Project) => {
    if (name === '' || name.length > 120) return 'name'
    const others = all().filter((project) => project !== owner)
    const taken = [...others.map((project) => project.name), ...SHOWN_AS_GENERAL]
    return taken.some((other) => other.toLowerCase() === name.toLowerCase()) ? 'taken' : null
  }

  async function create(given: string, chosen?: string): Promise<ProjectChange> {
    const name = given.trim()
    const reason = nameFault(name)
    if (reason) return { ok: false, reason }
    const usable = chosen === undefined || (isAbsolute(chosen) && isExternal({ path: chosen }))
    // The general one is made anew where its record was damaged: its files are still there.
    const others =
      name === GENERAL ? all().map((project) => basename(project.path)) : await namesIn(folder)
    const path = chosen ?? join(folder, freeName(slugOf(name) || 'project', others))
    if (!usable) return { ok: false, reason: 'path' }
    try {
      await makeFolder(path, OPEN_TO_OTHERS)
    } catch (error) {
      // Another folder has no room either.
      if (!chosen || isDiskFull(error)) throw error
      return { ok: false, reason: 'path' }
    }
    const now = new Date().toISOString()
    const project = { id: randomUUID(), name, path: resolve(path), createdAt: now, updatedAt: now }
    try {
      return { ok: true, project: await collection.put(project) }
    } catch (error) {
      // Only where it is still empty.
      if (!chosen) await rmdir(path).catch(() => undefined)
      throw error
    }
  }

  if (!find(GENERAL)) await create(GENERAL)
  const general = find(GENERAL)
  if (!general) throw new Error(`There is no place for projects in ${folder}.`)

  return {
    list: () => all().filter(({ isHidden }) => !isHidden),
    all,
    changes: () => collection.changes(),
    find,
    of: ({ projectId }) => collection.get(projectId ?? '') ?? general,
    isExternal,
    create: (name, path) => inTurn(() => create(name, path)),
    async createHidden(name) {
      const path = join(hidden, name)
      const now = new Date().toISOString()
      const record = { id: randomUUID(), name, path, createdAt: now, updatedAt: now }
      // Before its folder: what nobody knows of, nobody can delete.
      const project = await collection.put({ ...record, isHidden: true })
      await makeFolder(path, OPEN_TO_OTHERS)
      return project
    },
    copyFiles: (from, to) => copyFiles(from.path, to.path),
    async strayFolders() {
      const names = await namesIn(hidden)
      const known = new Set(all().map(({ name }) => name))
      return names.filter((name) => !known.has(name)).map((name) => join(hidden, name))
    },
    async rename(project, given) {
      const name = given.trim()
      const reason = name === project.name ? null : nameFault(name, find(project.id))
      if (reason) return { ok: false, reason }
      const renamed = { ...project, name, updatedAt: new Date().toISOString() }
      return { ok: true, project: await collection.put(renamed) }
    },
    async noteAdded({ id, path }, files) {
      const ways = files.map((file) => relative(path, file).replaceAll(sep, '/')).filter(isHidden)
      const project = collection.get(id)
      if (!project || ways.length === 0) return
      const hiddenAdded = [...new Set([...(project.hiddenAdded ?? []), ...ways])]
      // Without it the person is asked about them once more.
      await collection.put({ ...project, hiddenAdded }).catch(console.error)
    },
    removeFolders: (gone) =>
      removeFolders(gone.filter((project) => !isExternal(project)).map(({ path }) => path)),
    async remove(ids) {
      await collection.remove(({ id }) => ids.includes(id))
    },
  }
}

/** What can be made again at any time is left out: it may be larger than all the rest. */
async function copyFiles(from: string, to: string) {
  const isWanted = (path: string) => !SKIPPED_FOLDERS.has(basename(path))
  if (process.platform === 'win32') {
    await copyWithJunctions(from, to, (place) => moved(place, from, to), isWanted)
  } else {
    await cp(from, to, {
      recursive: true,
      preserveTimestamps: true,
      verbatimSymlinks: true,
      filter: async (path) => isWanted(path) && (await canBeCopied(path)),
    })
  }
}

/** As far as the person's own rules for new folders go. */
const OPEN_TO_OTHERS = 0o777

/** A title in letters that every file system takes. Latin ones go without their marks; others would be other letters. */
export const slugOf = (title: string) =>
  title
    .normalize('NFKD')
    .replaceAll(/(?<=\p{Script=Latin})\p{M}+/gu, '')
    .normalize('NFC')
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replaceAll(/^-+|-+$/g, '')
    .slice(0, 60)
    .replace(/\p{Surrogate}$/u, '')
