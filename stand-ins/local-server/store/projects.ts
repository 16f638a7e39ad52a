import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { basename, isAbsolute, join } from 'node:path'
import { text } from '../../http/calls'
import { openCollection } from './collection'

export interface Project {
  readonly id: string
  readonly name: string
  readonly path: string
  readonly createdAt: string
  readonly updatedAt: string
}

export type NewProject =
  | { readonly ok: true; readonly project: Project }
  | { readonly ok: false; readonly reason: 'name' | 'taken' | 'path' }

export interface Projects {
  list(): readonly Project[]
  /** By id, else by name. */
  find(idOrName: string): Project | undefined
  create(name: string, path?: string): Promise<NewProject>
  rename(id: string, name: string): Promise<NewProject>
  remove(id: string): Promise<boolean>
}

/** The project of tasks that name none. It is always there. */
export const GENERAL = 'general'

/** The file in a project's folder that tells the agent how to work there. */
export const INSTRUCTIONS = '.vekko/vekko.md'

export async function openProjects(root: string, folder: string): Promise<Projects> {
  const collection = await openCollection(root, 'projects')

  const list = (): readonly Project[] =>
    collection.all().map((item) => ({
      id: item.id,
      name: text(item.name),
      path: text(item.path),
      createdAt: text(item.createdAt),
      updatedAt: text(item.updatedAt),
    }))
  const find = (key: string) =>
    list().find(({ id }) => id === key) ?? list().find(({ name }) => name === key)
  const nameFault = (name: string, id?: string) => {
    if (name === '' || name.length > 120) return 'name'
    return list().some((project) => project.name === name && project.id !== id) ? 'taken' : null
  }

  const projects: Projects = {
    list,
    find,
    async create(given, path) {
      const name = given.trim()
      const reason = nameFault(name)
      if (reason) return { ok: false, reason }
      if (path !== undefined && !isAbsolute(path)) return { ok: false, reason: 'path' }
      const home = path ?? freePath(folder, name, list())
      try {
        await mkdir(home, { recursive: true })
      } catch {
        return { ok: false, reason: 'path' }
      }
      const now = new Date().toISOString()
      const project = { id: randomUUID(), name, path: home, createdAt: now, updatedAt: now }
      await collection.put(project)
      return { ok: true, project }
    },
    async rename(id, given) {
      const project = find(id)
      const name = given.trim()
      const reason = nameFault(name, project?.id)
      if (!project || reason) return { ok: false, reason: reason ?? 'name' }
      const renamed = { ...project, name, updatedAt: new Date().toISOString() }
      await collection.put(renamed)
      return { ok: true, project: renamed }
    },
    remove: async (id) => (await collection.remove((item) => item.id === id)) > 0,
  }
  if (!find(GENERAL)) await projects.create(GENERAL)
  return projects
}

/** A folder named like the project, in letters that every file system takes. */
function freePath(folder: string, name: string, others: readonly Project[]) {
  const plain = slugOf(name) || 'project'
  const taken = others.map(({ path }) => basename(path))
  const numbered = (n: number) => (n === 1 ? plain : `${plain}-${n}`)
  let n = 1
  while (taken.includes(numbered(n))) n += 1
  return join(folder, numbered(n))
}

export const slugOf = (title: string) =>
  title
    .normalize('NFKD')
    .replaceAll(/\p{M}/gu, '')
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, '-')
    .replaceAll(/^-+|-+$/g, '')
    .slice(0, 60)
