/*
 * Reads, saves and deletes what the agent remembers. A read turns the given project into an id,
 * loads the entries together with the project list, and groups the two; reading a single file
 * builds on that same path and picks one entry out. Saving and deleting skip the lookup and
 * address an entry by scope, category and, for project memory, a project id.
 */
import { isRecord } from '../../../shared/json'
import { normalizeUuid } from '../lib/artifacts/artifact-keys'
import {
  findMemoryFile,
  groupMemoryFiles,
  normalizeMemoryScope,
  type GroupedMemory,
  type MemoryFile,
} from '../lib/memory-files'
import { ownProjectNamed, type ProjectRecord } from '../lib/projects'
import { apiJson, dedupeRequest, sending, whenRefused, withQuery } from './core'
import { fetchProjects } from './projects'

const listProjects = () => dedupeRequest('projects', fetchProjects)

/** A project, its id, or its path or name. */
export type MemoryProject = string | Pick<ProjectRecord, 'id'> | null | undefined

/**
 * Tries the cheapest reading first: an object gives its id unchecked, and a UUID is returned
 * without asking for the list. Other strings are compared with project paths, then with names, so
 * a path wins over an equal name. No match gives undefined, as no project does.
 */
async function projectIdOf(project: MemoryProject): Promise<string | undefined> {
  if (!project) return undefined
  if (typeof project === 'object') return project.id
  if (normalizeUuid(project)) return project
  const projects = await listProjects()
  return (projects.find(({ path }) => path === project) ?? ownProjectNamed(project, projects))?.id
}

/** What the agent remembers everywhere, and in a project. */
export async function fetchMemory(
  project?: MemoryProject,
  options: { readonly forceFresh?: boolean } = {},
): Promise<GroupedMemory> {
  // The id is resolved first because this path is also the key for sharing requests: a project
  // given by name and by id ends up under one key.
  const path = withQuery('/memory/', { project_id: await projectIdOf(project) })
  const load = async () => {
    const [entries, projects] = await Promise.all([apiJson(path), listProjects()])
    return groupMemoryFiles(entries, projects)
  }
  return dedupeRequest(`memory ${path}`, load, options)
}

export interface MemoryEntry {
  readonly scope?: string | null
  readonly category?: string | null
  readonly projectId?: string | null
  readonly project_id?: string | null
}

/**
 * Throws before a request is made when the key is incomplete. Outside the project scope a given
 * project id is left out.
 */
function keyOf({ scope: given, category, projectId, project_id }: MemoryEntry): object {
  const scope = normalizeMemoryScope(given)
  if (!category) throw new Error('Memory category is required.')
  if (scope !== 'project') return { scope, category }
  // An empty `projectId` falls through to the other spelling: '' and 'p1' give 'p1'.
  const id = projectId || project_id
  if (!id) throw new Error('project_id is required for project-scoped memory.')
  return { scope, category, project_id: id }
}

export async function saveMemory(
  entry: MemoryEntry & { readonly content?: string | null },
): Promise<unknown> {
  const body = { ...keyOf(entry), content: entry.content ?? '' }
  return apiJson('/memory/', sending('PUT', body))
}

/** What stands there now. Empty where the entry is gone. */
export async function readMemory({
  path,
  projectId,
}: Pick<MemoryFile, 'path' | 'projectId'>): Promise<string> {
  const { sections } = await fetchMemory(projectId, { forceFresh: true })
  return findMemoryFile(sections, path)?.content ?? ''
}

export async function deleteMemory(entry: MemoryEntry): Promise<unknown> {
  return apiJson('/memory/', sending('DELETE', keyOf(entry)))
}

export async function fetchMemoryCapabilities(): Promise<{ readonly canReset: boolean }> {
  // A refusal listed here becomes null, which is no record, so `canReset` is false. Only a literal
  // true allows the reset.
  const answer = await whenRefused([404, 405], null, apiJson('/memory/capabilities'))
  return { canReset: isRecord(answer) && answer['canReset'] === true }
}

/** Forgets everything. */
export const resetMemory = (): Promise<unknown> => apiJson('/memory/all', { method: 'DELETE' })
