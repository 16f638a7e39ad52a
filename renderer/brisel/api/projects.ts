/*
 * Manages projects and the files in them. Calls that change a project accept a name as well as an
 * id, and look the id up in the project list when it is missing. File calls take an id and build
 * their address from a pair that says whose project it is and whether the file is wanted raw. Own
 * file listings go through shared requests, whereas files of shared projects are read with caching
 * off. Deleting something that is already gone counts as a result, not as an error.
 */
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { ownProjectNamed, readProject, type ProjectRecord } from '../lib/projects'
import { shaped, type Shaped } from '../lib/records'
import {
  BASE,
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  authFetch,
  dedupeRequest,
  filePath,
  route,
  sending,
  toApiError,
  whenRefused,
} from './core'

/** What the agent reads first in every task of a project. */
export const VEKKO_PROJECT_INSTRUCTIONS_PATH = '.vekko/vekko.md'

/**
 * Rejects when the request fails, which `idOf` depends on; use `fetchProjects` where an empty list
 * will do.
 */
export async function listProjects(): Promise<readonly ProjectRecord[]> {
  const answer = await apiJson('/projects/')
  // The list may come bare or wrapped in a record under `projects`.
  return recordsOf(isRecord(answer) ? answer['projects'] : answer).map(readProject)
}

/** None where the server cannot be asked. */
export const fetchProjects = (): Promise<readonly ProjectRecord[]> => listProjects().catch(() => [])

/**
 * The name of the project that the server works in.
 * @planned
 */
export async function fetchActiveProject(): Promise<string | null> {
  const projects = await fetchProjects()
  // The active mark may come in either spelling. Null covers a failed request as well as no active
  // project.
  return projects.find((project) => project.is_active || project.isActive)?.name ?? null
}

export const createProject = async (name: string, path?: string | null): Promise<ProjectRecord> =>
  readProject(await apiRecord('/projects/', sending('POST', { name, path: path || undefined })))

/** A project, or its name alone. */
type ProjectRef = string | Pick<ProjectRecord, 'id' | 'name'>

const nameOf = (project: ProjectRef): string | undefined =>
  typeof project === 'string' ? project : project.name

/**
 * An id that came with the project wins without a request. An object with an empty id is looked up
 * by its name, as a string is. Undefined means that the list was read and held no match.
 */
async function idOf(project: ProjectRef): Promise<string | undefined> {
  if (typeof project === 'object' && project.id) return project.id
  // A server that does not answer must not make a project look as if it were gone.
  return ownProjectNamed(nameOf(project), await listProjects())?.id
}

export async function renameProject(project: ProjectRef, name: string): Promise<ProjectRecord> {
  const id = await idOf(project)
  // A rename needs a target, so a missing project is an error here, unlike in `deleteProject`.
  if (!id) throw new Error(`Project "${nameOf(project)}" not found`)
  return readProject(await apiRecord(route`/projects/${id}`, sending('PATCH', { name })))
}

export async function deleteProject(project: ProjectRef): Promise<JsonRecord> {
  const name = nameOf(project)
  const id = await idOf(project)
  // No match in the list means there is nothing to delete, and no DELETE is sent.
  if (!id) return { status: 'gone', name }
  const request = apiRecord(route`/projects/${id}`, { method: 'DELETE', failure: 'Delete failed' })
  const answer = await whenRefused([404], { status: 'gone' }, request)
  // The answer is spread last so that its `status` wins: a 404 gives 'gone' with the name, while
  // an answer without a status leaves 'deleted'.
  return { status: 'deleted', name, ...answer }
}

// --- Files ----------------------------------------------------------------------------------

const FILE = {
  path: 'text',
  name: 'text',
  is_dir: 'flag',
  /** In bytes. */
  size: 'number',
  /** In seconds since 1970. */
  modified: 'number',
  /** Listed although nobody has written it yet. */
  synthetic: 'flag',
  attribution: 'record',
  capabilities: 'record',
} as const
export type FileRecord = Shaped<typeof FILE> & { readonly path: string }

export interface FileListing {
  readonly files: readonly FileRecord[]
  /** The server left some out. */
  readonly truncated: boolean
}

/**
 * An entry without a path cannot be opened or deleted, so it is dropped. From `[{ path: 'a.txt' },
 * { name: 'b' }]` one file remains. `truncated` must be literally true; 1 counts as false.
 */
export const readFileListing = ({ files, truncated }: JsonRecord): FileListing => ({
  files: recordsOf(files)
    .map((file) => ({ ...shaped(file, FILE), path: textOf(file['path']) }))
    .filter(({ path }) => path !== ''),
  truncated: truncated === true,
})

type FileRoute = readonly [of: 'projects' | 'shared-projects', as: 'files' | 'files-raw']

/**
 * The pair picks the address: OWN with id 'p1' starts with /projects/p1/files/, and the file's
 * path follows.
 */
const fileRoute = ([of, as]: FileRoute, id: string, path: string): string =>
  `${route`/${of}/${id}/${as}/`}${filePath(path)}`
const OWN: FileRoute = ['projects', 'files']
const SHARED: FileRoute = ['shared-projects', 'files']

export async function listProjectFiles(
  projectId: string | null | undefined,
  options: { readonly forceFresh?: boolean } = {},
): Promise<FileListing> {
  // Without a project the listing is empty and no request is made.
  if (!projectId) return readFileListing({})
  const load = async () => readFileListing(await apiRecord(route`/projects/${projectId}/files`))
  return dedupeRequest(`projects/${projectId}/files`, load, options)
}

export type FileText = JsonRecord & { readonly content: string }

/** Some servers answer with the text alone. */
const readFileText = (answer: unknown): FileText =>
  isRecord(answer) ? { ...answer, content: textOf(answer['content']) } : { content: textOf(answer) }

export const readProjectFile = async (projectId: string, path: string): Promise<FileText> =>
  readFileText(await apiJson(fileRoute(OWN, projectId, path)))

/**
 * Null or missing content is sent as an empty string, so leave it out only to write an empty file.
 */
export const writeProjectFile = (
  projectId: string,
  path: string,
  content?: string | null,
): Promise<unknown> =>
  apiJson(fileRoute(OWN, projectId, path), {
    ...sending('PUT', { content: content ?? '' }),
    failure: 'Write failed',
  })

/** A form with one part for each file, under its own name. */
export function filesForm(files: Iterable<File>): FormData {
  const form = new FormData()
  // Every part has the same field name, so this must append: `set` would replace the part before
  // and leave just the last file.
  for (const file of files) form.append('files', file, file.name)
  return form
}

export async function uploadProjectFiles(
  projectId: string,
  files: Iterable<File>,
): Promise<{ readonly results: readonly { readonly name?: string; readonly ok?: boolean }[] }> {
  // The form is the body as it stands, not JSON from `sending`.
  const request = { method: 'POST', body: filesForm(files), failure: 'Upload failed' }
  const { results } = await apiRecord(route`/projects/${projectId}/files/upload`, request)
  // Each file has its own `ok`, so callers should look at the results even when the upload
  // resolves.
  return { results: recordsOf(results).map((one) => shaped(one, { name: 'text', ok: 'flag' })) }
}

export const deleteProjectFile = (projectId: string, path: string): Promise<JsonRecord> => {
  const request = { method: 'DELETE', failure: 'Delete failed' }
  const deletion = apiRecord(fileRoute(OWN, projectId, path), request)
  // A 404 gives 'gone' together with the path, so the caller still knows which file was meant.
  return whenRefused([404], { status: 'gone', path }, deletion)
}

/**
 * Builds the address only; the request is made by whoever opens it.
 */
export const projectFileDownloadUrl = (projectId: string, path: string): string =>
  BASE + fileRoute(['projects', 'files-raw'], projectId, path)

/** Serves a file and its neighbours for a preview. `url` is empty when the server cannot. */
export async function mountProjectFilePreview(
  name: string,
  path: string,
): Promise<JsonRecord & { readonly url: string }> {
  const answer = await apiRecord('/projects/preview-mount-file', sending('POST', { name, path }))
  const relUrl = textOf(answer['relUrl'])
  // An empty `relUrl` stays empty. Joined to BASE it would look like a usable address.
  return { ...answer, url: relUrl && BASE + relUrl }
}

// --- Projects that other members share: what was read is not kept ----------------------------

export const listSharedProjectFiles = async (projectId: string): Promise<FileListing> =>
  readFileListing(
    await apiRecord(route`/shared-projects/${projectId}/files`, {
      cache: 'no-store',
      timeoutMs: SHORT_REQUEST_TIMEOUT_MS,
    }),
  )

export const readSharedProjectFile = async (projectId: string, path: string): Promise<FileText> =>
  readFileText(await apiJson(fileRoute(SHARED, projectId, path), { cache: 'no-store' }))

/**
 * Fetches directly because the content is wanted as a Blob, not as JSON. The status must then be
 * checked here, or the body of an error answer would be returned as if it were the file.
 */
export async function downloadSharedProjectFile(projectId: string, path: string): Promise<Blob> {
  const raw = fileRoute(['shared-projects', 'files-raw'], projectId, path)
  const response = await authFetch(BASE + raw, { cache: 'no-store' })
  if (!response.ok) throw await toApiError(response, 'Download unavailable')
  return response.blob()
}
