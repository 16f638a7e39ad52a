/*
 * Uploads, lists, moves and deletes the files that belong to a task, and builds the address of a
 * file's raw bytes. Project name and session id together name the task and fill the paths, so most
 * functions check for both before they ask the server. Uploading and listing pass their answers
 * through the same reader, so callers get one shape from both.
 */
import type { JsonRecord } from '../../../shared/json'
import { identified, shaped } from '../lib/records'
import type { MessageAttachment } from '../lib/turn/types'
import { BASE, apiJson, isAbort, route, withQuery } from './core'
import { filesForm } from './projects'

const UPLOAD_BASE_TIMEOUT_MS = 60_000
/**
 * Bytes allowed for each extra millisecond on top of the base: 12,800,000 bytes add 100,000 ms, so
 * that upload may take 160 seconds.
 */
const UPLOAD_BYTES_PER_MS = 128

const ATTACHMENT = {
  name: 'text',
  mime: 'text',
  size: 'number',
  source: 'text',
  kind: 'text',
  extractionStatus: 'text',
  note: 'text',
  textPreview: 'text',
} as const

export type StoredAttachment = JsonRecord & MessageAttachment

/**
 * ATTACHMENT does not list the id, so it is put back after shaping.
 */
const readAttachments = (answer: unknown): readonly StoredAttachment[] =>
  identified(answer).map((entry) => ({ ...shaped(entry, ATTACHMENT), id: entry.id }))

/** Large uploads get longer. */
export const uploadTimeoutMs = (totalBytes: number): number =>
  UPLOAD_BASE_TIMEOUT_MS + (Math.ceil(totalBytes / UPLOAD_BYTES_PER_MS) || 0)

/** The task to which an attachment belongs. */
interface Place {
  readonly projectName?: string | null
  readonly sessionId?: string | null
}

export async function uploadAttachments(
  files: readonly File[],
  { projectName, sessionId, timeoutMs }: Place & { readonly timeoutMs?: number },
): Promise<readonly StoredAttachment[]> {
  // An empty name or id counts as missing too. Without both there is no path to upload to, so this
  // fails before anything is sent.
  if (!projectName || !sessionId) {
    throw new Error(
      'Open a saved task before attaching files (project and conversation id are required).',
    )
  }
  const totalBytes = files.reduce((sum, { size }) => sum + size, 0)
  try {
    const answer = await apiJson(route`/attachments/${projectName}/${sessionId}/upload`, {
      method: 'POST',
      body: filesForm(files),
      timeoutMs: timeoutMs ?? uploadTimeoutMs(totalBytes),
      failure: 'Attachment upload failed',
    })
    return readAttachments(answer)
  } catch (error) {
    // No signal is passed above, so an abort here is taken as the time having run out and gets
    // words for people. Other failures go on unchanged.
    if (!isAbort(error)) throw error
    const message = 'The file upload stopped responding. Please try again.'
    throw new Error(message, { cause: error })
  }
}

/** @param options `ids` asks for these alone */
export async function fetchAttachments(
  projectName: string | null | undefined,
  sessionId: string | null | undefined,
  { ids = [] }: { readonly ids?: readonly string[] } = {},
): Promise<{ readonly attachments: readonly StoredAttachment[] }> {
  // A task that is not saved yet has nothing to list, so the answer is empty without a request.
  if (!projectName || !sessionId) return { attachments: [] }
  const path = withQuery(route`/attachments/${projectName}/${sessionId}`, {
    ids: ids.filter((id) => id !== ''),
  })
  return { attachments: readAttachments(await apiJson(path)) }
}

export const deleteAttachment = (
  id: string,
  { projectName, sessionId }: Place = {},
): Promise<unknown> => {
  // The path through the task is used when all three are known; otherwise the id alone has to find
  // the attachment.
  const owned = projectName && sessionId && id
  const path = owned
    ? route`/attachments/${projectName}/${sessionId}/${id}`
    : route`/attachments/${id}`
  return apiJson(path, { method: 'DELETE' })
}

type Maybe = string | null | undefined

/**
 * Only builds the address and asks nothing. Null when a part is missing or empty, so callers must
 * be ready to show no link.
 */
export const attachmentRawUrl = (projectName: Maybe, sessionId: Maybe, id: Maybe): string | null =>
  projectName && sessionId && id
    ? BASE + route`/attachments/${projectName}/${sessionId}/${id}/raw`
    : null

export async function moveAttachmentToProject(
  projectName: Maybe,
  sessionId: Maybe,
  id: Maybe,
): Promise<unknown> {
  if (!projectName || !sessionId || !id) {
    throw new Error('projectName, sessionId, and attachmentId are required.')
  }
  const path = route`/attachments/${projectName}/${sessionId}/${id}/move-to-project`
  return apiJson(path, { method: 'POST' })
}
