/** The source of an artifact, with all its versions, and the agent's suggestions for it. */
import { asRecord, isRecord, type JsonRecord, textOf } from '../../../shared/json'
import {
  contentAfter,
  type KeptChange,
  type KeptContent,
} from '../../../shared/web-page/page-memory'
import { sharedTranslator } from '../../lib/i18n'
import { artifactUuid } from '../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { identified, shaped, type Identified, type Shaped } from '../lib/records'
import { ApiError, BASE, apiRecord, authFetch, route, sending, toApiError, withQuery } from './core'

const REVISION = {
  number: 'number',
  summary: 'said',
  path: 'text',
  content: 'text',
  /** Of a file that is no text. */
  contentUrl: 'text',
} as const

/** One version of a file. Its content comes only when it is asked for. */
export type Revision = Identified & Shaped<typeof REVISION>

export const readRevision = (value: unknown): Revision | null =>
  identified([value]).map((one) => ({ ...shaped(one, REVISION), id: one.id }))[0] ?? null

const CAPABILITIES = {
  role: 'text',
  canEdit: 'flag',
  canQuickEdit: 'flag',
  quickEditDirect: 'flag',
  canAddressWithAgent: 'flag',
  canPublish: 'flag',
  exportFormats: 'texts',
} as const
export type ArtifactCapabilities = Shaped<typeof CAPABILITIES>

export const readCapabilities = (value: unknown): ArtifactCapabilities | null =>
  isRecord(value) ? shaped(value, CAPABILITIES) : null

const REPAIR = {
  status: 'text',
  path: 'text',
  revisionId: 'text',
  baseRevisionId: 'text',
  commentThreadId: 'text',
} as const
/** A change that the agent proposes for a comment, until the person has decided. */
export type Repair = Identified & Shaped<typeof REPAIR> & { readonly superseded: boolean }

export const readRepair = (value: unknown): Repair | null =>
  identified([value]).map((one) => ({
    ...shaped(one, REPAIR),
    id: one.id,
    superseded: one['superseded'] === true,
  }))[0] ?? null

export interface ArtifactSource {
  readonly path: string
  readonly contentType: string
  /** No text to edit. */
  readonly binary: boolean
  readonly content: string
  readonly revision: Revision
  readonly revisions: readonly Revision[]
  readonly publishedRevision: Revision | null
  readonly capabilities: ArtifactCapabilities | null
  readonly repair: Repair | null
}

const readRevisions = (value: unknown): readonly Revision[] =>
  identified(value).flatMap((one) => readRevision(one) ?? [])

function readSource(answer: JsonRecord): ArtifactSource {
  const revision = readRevision(answer['revision'])
  if (!revision) throw new ApiError('This artifact has no version', { status: 422 })
  return {
    path: textOf(answer['path']),
    contentType: textOf(answer['contentType']),
    binary: answer['binary'] === true,
    content: textOf(answer['content']),
    revision,
    revisions: readRevisions(answer['revisions']),
    publishedRevision: readRevision(answer['publishedRevision']),
    capabilities: readCapabilities(answer['capabilities']),
    repair: readRepair(answer['repair']),
  }
}

/** Null for an artifact that the server keeps no workspace for. */
export function workspacePath(artifact: ArtifactRecord): string | null {
  const id = artifactUuid(artifact)
  return id ? route`/artifacts/workspace/${artifact.projectId || 'local'}/${id}` : null
}

export function workspaceBase(artifact: ArtifactRecord): string {
  const base = workspacePath(artifact)
  if (!base) throw new Error('Artifact has no full identity')
  return base
}

/** Who can open what it was shared as. */
export const fetchWorkspaceAudience = (artifact: ArtifactRecord): Promise<JsonRecord> =>
  apiRecord(`${workspaceBase(artifact)}/audience`)

/** How the server refuses what it has no place for, and what is gone. To ask again is of no use. */
export const NO_PLACE: readonly number[] = [403, 404, 405]

/** @param path of another file than the main one */
export const loadArtifactSource = async (
  artifact: ArtifactRecord,
  path?: string,
): Promise<ArtifactSource> =>
  readSource(await apiRecord(withQuery(workspaceBase(artifact), { path })))

export interface SourceChange {
  readonly content: string
  readonly path: string
  readonly summary: string
  /** The version that the change was made to: another one in force refuses it. */
  readonly expectedRevisionId: string | null
}

export const saveArtifactSource = async (
  artifact: ArtifactRecord,
  change: SourceChange,
): Promise<ArtifactSource> =>
  readSource(await apiRecord(workspaceBase(artifact), sending('PUT', change)))

export const listArtifactRevisions = async (
  artifact: ArtifactRecord,
  path: string,
): Promise<readonly Revision[]> => {
  const answer = await apiRecord(withQuery(`${workspaceBase(artifact)}/revisions`, { path }))
  return readRevisions(answer['revisions'])
}

export const getArtifactRevision = async (
  artifact: ArtifactRecord,
  id: string,
): Promise<Revision | null> =>
  readRevision(await apiRecord(workspaceBase(artifact) + route`/revisions/${id}`))

export const restoreArtifactRevision = async (
  artifact: ArtifactRecord,
  id: string,
  expectedRevisionId: string,
): Promise<ArtifactSource> =>
  readSource(
    await apiRecord(
      workspaceBase(artifact) + route`/revisions/${id}/restore`,
      sending('POST', { expectedRevisionId }),
    ),
  )

/** The version in force, where a refusal tells it. */
export function currentRevisionOf(error: unknown): Revision | null {
  const detail = refusalDetail(error)
  const current = detail['currentRevision']
  return readRevision(typeof current === 'string' ? { id: current } : current)
}

export function refusalDetail(error: unknown): JsonRecord {
  const detail = error instanceof ApiError ? error.body?.['detail'] : null
  return asRecord(detail)
}

/** What people have entered in a page that remembers it, now or when a version of it was replaced. */
export const fetchPageContent = async (
  artifact: ArtifactRecord,
  revisionId?: string,
): Promise<KeptContent> => {
  const of = revisionId === undefined ? '' : route`/revisions/${revisionId}`
  const answer = await apiRecord(`${workspaceBase(artifact)}${of}/page-content`)
  return contentAfter(new Map(), answer['content'])
}

export async function changePageContent(
  artifact: ArtifactRecord,
  changes: readonly KeptChange[],
  isByPerson: boolean,
): Promise<void> {
  const news = { changes, isByPerson }
  await apiRecord(`${workspaceBase(artifact)}/page-content`, sending('PATCH', news))
}

// --- Where a server works for several people ----------------------------------------------------

export const fetchArtifactReview = async (
  artifact: ArtifactRecord,
): Promise<ArtifactCapabilities | null> =>
  readCapabilities((await apiRecord(`${workspaceBase(artifact)}/review`))['capabilities'])

/** Lets those comment who may see it. */
export async function openArtifactComments(artifact: ArtifactRecord): Promise<{
  readonly hasComments: boolean
  readonly capabilities: ArtifactCapabilities | null
}> {
  const path = `${workspaceBase(artifact)}/comments-access`
  const answer = await apiRecord(path, sending('POST', {}))
  return {
    hasComments: answer['enabled'] === true,
    capabilities: readCapabilities(answer['capabilities']),
  }
}

// --- Changes asked for beside the artifact ----------------------------------------------------

/** Answers with the stream of what becomes of the request. */
export async function startQuickEdit(
  artifact: ArtifactRecord,
  request: JsonRecord,
  signal: AbortSignal,
): Promise<Response> {
  const response = await authFetch(`${BASE}${workspaceBase(artifact)}/quick-edits`, {
    ...sending('POST', request),
    headers: { 'Content-Type': 'application/json', Accept: 'text/event-stream' },
    signal,
  })
  if (response.ok) return response
  const { status } = response
  const failed = sharedTranslator('projects')('messages.artifactWorkspaceApi.requestFailed', {
    status,
  })
  throw await toApiError(response, failed)
}

export const undoQuickEdit = async (
  artifact: ArtifactRecord,
  editId: string,
  expectedRevisionId: string | null,
): Promise<Revision | null> => {
  const path = workspaceBase(artifact) + route`/quick-edits/${editId}/undo`
  const answer = await apiRecord(path, sending('POST', { expectedRevisionId }))
  return readRevision(answer['revision'])
}

// --- Other forms of it --------------------------------------------------------------------------

export interface ExportedFile {
  readonly filename: string
  /** Where it can be fetched. Empty where that is not told. */
  readonly address: string
  /** How many things outside the artifact it goes without. */
  readonly omittedCount: number
}

export async function exportArtifactSource(
  artifact: ArtifactRecord,
  format: string,
): Promise<ExportedFile> {
  const answer = await apiRecord(`${workspaceBase(artifact)}/export`, sending('POST', { format }))
  return {
    filename: textOf(answer['filename']),
    address: textOf(answer['serveUrl']) || textOf(answer['draftUrl']),
    omittedCount: Number(answer['omittedCount']) || 0,
  }
}
