/*
 * Lets people discuss an artifact, and report content. Threads are listed and changed by plain
 * requests, and most changes answer with the thread as it now stands, read by one shared function.
 * A stream brings changes as they happen: it starts at once, reports through callbacks, and is
 * stopped with the controller that the caller gets back. The stream does not reconnect by itself,
 * so the caller opens the next one. Reports are separate requests with a short time-out.
 */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { identified, shaped, type Identified, type Shaped } from '../../lib/records'
import { readSseEvents } from '../../lib/turn/sse-frames'
import {
  BASE,
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  authFetch,
  route,
  sending,
  withQuery,
} from '../core'

const THREAD = {
  /** "open", "resolved" or "dismissed". */
  status: 'text',
  /** Grows with every change. */
  version: 'number',
  created_at: 'text',
  updated_at: 'text',
  /** "review" or "issue". */
  kind: 'text',
  /** The `text`, its `author`, and the `replies`. */
  payload: 'record',
} as const

/** A discussion about a place of an artifact, which `selector` names, or about all of it. */
export type CommentThread = Identified & Shaped<typeof THREAD>

/**
 * `THREAD` does not list the id, so it is added by hand after the other fields.
 */
const readThread = (thread: JsonRecord): CommentThread => ({
  ...shaped(thread, THREAD),
  id: textOf(thread['id']),
})

/** An artifact's comments are found by the two halves of its resource key. */
const commentsOf = (kind: string, id: string): string => route`/artifact-comments/${kind}/${id}`
const threadOf = (kind: string, id: string, thread: string): string =>
  commentsOf(kind, id) + route`/threads/${thread}`

const COMMENTS = { viewer: 'record', capabilities: 'record', unreadCount: 'number' } as const

/**
 * Without a `status` only open threads are asked for; resolved and dismissed ones need a call of
 * their own.
 */
export async function listCommentThreads(
  kind: string,
  id: string,
  status = 'open',
): Promise<Shaped<typeof COMMENTS> & { readonly threads: readonly CommentThread[] }> {
  const answer = await apiRecord(withQuery(`${commentsOf(kind, id)}/threads`, { status }))
  return { ...shaped(answer, COMMENTS), threads: identified(answer['threads']).map(readThread) }
}

export interface NewComment {
  readonly selector?: unknown
  readonly text: string
  readonly revisionId?: string | null
  readonly kind?: 'review' | 'issue'
}

type Method = 'POST' | 'PATCH' | 'DELETE'

/**
 * The answer is read as a whole thread, even when just a reply was changed, so callers can replace
 * their copy with it.
 */
const changeThread = async (method: Method, path: string, body: object): Promise<CommentThread> =>
  readThread(await apiRecord(path, sending(method, body)))

export const createCommentThread = (
  artifactKind: string,
  id: string,
  { selector = null, text, revisionId = null, kind = 'review' }: NewComment,
): Promise<CommentThread> => {
  // Two kinds meet here: the artifact's goes into the path, the thread's ('review' unless given)
  // into the body. A null `selector` puts the thread on the whole artifact.
  const body = { selector, text, revisionId, kind }
  return changeThread('POST', `${commentsOf(artifactKind, id)}/threads`, body)
}

export const addCommentReply = (kind: string, id: string, thread: string, text: string) =>
  changeThread('POST', `${threadOf(kind, id, thread)}/replies`, { text })

export const setCommentThreadStatus = (kind: string, id: string, thread: string, status: string) =>
  changeThread('POST', `${threadOf(kind, id, thread)}/status`, { status })

export const editCommentThread = (kind: string, id: string, thread: string, text: string) =>
  changeThread('PATCH', threadOf(kind, id, thread), { text })

export const deleteCommentThread = (kind: string, id: string, thread: string): Promise<unknown> =>
  apiJson(threadOf(kind, id, thread), { method: 'DELETE' })

export const editCommentReply = (
  kind: string,
  id: string,
  thread: string,
  reply: string,
  text: string,
) => changeThread('PATCH', threadOf(kind, id, thread) + route`/replies/${reply}`, { text })

/**
 * The thread outlives its reply and is returned, whereas `deleteCommentThread` has no thread to
 * give back.
 */
export const deleteCommentReply = async (
  kind: string,
  id: string,
  thread: string,
  reply: string,
): Promise<CommentThread> =>
  readThread(
    await apiRecord(threadOf(kind, id, thread) + route`/replies/${reply}`, { method: 'DELETE' }),
  )

export const markCommentsRead = (kind: string, id: string): Promise<unknown> =>
  apiJson(`${commentsOf(kind, id)}/read`, sending('POST', {}))

export interface CommentCallbacks {
  /** A thread was made, changed or deleted; `type` says which. */
  readonly onEvent: (event: JsonRecord) => void
  /** The stream is over: open another one. */
  readonly onError: (error: Error) => void
  /** The person has to sign in again. */
  readonly onExpired?: () => void
}

/** Follows an artifact's comments from a moment on. Aborting ends it without a word. */
export function openCommentsStream(
  kind: string,
  id: string,
  since: string | null | undefined,
  callbacks: CommentCallbacks,
): AbortController {
  // Created before the request starts, so the caller can abort even while the connection is being
  // opened.
  const controller = new AbortController()
  const { signal } = controller
  const path = withQuery(`${commentsOf(kind, id)}/stream`, { since: since || undefined })
  // Nobody awaits this promise, so its failures must be caught here. That includes an error thrown
  // by `onEvent`, which ends the stream and arrives at `onError`.
  readComments(BASE + path, signal, callbacks).catch((error: unknown) => {
    // Aborting makes the pending read fail too; this check keeps that from being reported as a
    // lost stream.
    if (!signal.aborted)
      callbacks.onError(error instanceof Error ? error : new Error(String(error)))
  })
  return controller
}

/**
 * Resolves only when access was refused. Every other end is a throw, which the caller turns into
 * `onError` unless it aborted.
 */
async function readComments(
  url: string,
  signal: AbortSignal,
  { onEvent, onExpired }: CommentCallbacks,
): Promise<void> {
  const response = await authFetch(url, { headers: { Accept: 'text/event-stream' }, signal })
  if (response.status === 401 || response.status === 403) {
    // Returning instead of throwing keeps `onError` silent; otherwise the caller would open stream
    // after stream without being signed in.
    onExpired?.()
    return
  }
  if (!response.ok || !response.body) throw new Error(`stream ${response.status}`)
  for await (const event of readSseEvents(response)) {
    // An event may already have been read when the abort comes; this stops it from reaching
    // `onEvent`.
    signal.throwIfAborted()
    // Other traffic is skipped: a type that starts with 'thread.' passes, while 'ping' or a
    // missing type does not.
    if (isRecord(event) && textOf(event['type']).startsWith('thread.')) onEvent(event)
  }
  // A stream that the server closes normally also has to end in `onError`, as that is the sign to
  // open another.
  throw new Error('stream ended')
}

// --- Reports of content that should not be there --------------------------------------------

const report = (path: string, body: object): Promise<unknown> =>
  apiJson(path, { ...sending('POST', body), timeoutMs: SHORT_REQUEST_TIMEOUT_MS })

export const reportContent = (conversationId: string, messageId: string): Promise<unknown> =>
  report('/content-reports/', { conversation_id: conversationId, message_id: messageId })

export const reportArtifactContent = (projectId: string, artifactId: string): Promise<unknown> =>
  report('/content-reports/artifact', { project_id: projectId, artifact_id: artifactId })
