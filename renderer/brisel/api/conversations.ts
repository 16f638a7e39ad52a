import { diagnostic } from '../../../shared/diagnostics'
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'
import { isBrowserOff } from '../lib/browser-off'
import { shaped } from '../lib/records'
import { stripContextFromHistory, stripContextMarker } from '../lib/turn/history'
import { replayHistoryTurns } from '../lib/turn/turn-replay'
import type { ConnectionRef, DisplayMessage, TaskRecord } from '../lib/turn/types'
import {
  apiJson,
  apiRecord,
  isAbort,
  refusalStatus,
  route,
  sending,
  unexpectedAnswer,
  whenRefused,
  withQuery,
} from './core'

export const LISTED_CONVERSATIONS = 200
const ALL_CONVERSATIONS = 100_000
const MESSAGE_PAGE_SIZE = 50
/** These open without a wait. */
const PREFETCH_CONVERSATIONS = 50
const PREFETCH_CONCURRENCY = 4
const DELETE_TURN_TIMEOUT_MS = 30_000
const SCOPE = 'renderer.brisel.api'

interface Waiting {
  readonly timeoutMs?: number
}

// --- Messages -------------------------------------------------------------------------------

const MESSAGE = {
  id: 'text',
  role: 'text',
  content: 'text',
  events: 'records',
  steps: 'records',
  attachments: 'records',
  metadata: 'record',
  startedAt: 'number',
  endedAt: 'number',
} as const

interface MessagePage {
  readonly items: readonly DisplayMessage[]
  readonly hasMore: boolean
  readonly nextBefore: string | null
}
const EMPTY_PAGE: MessagePage = { items: [], hasMore: false, nextBefore: null }

/** Null for an answer that is no page. An older server tells the messages alone, but never that there are none. */
function normalizeItemsPage(answer: unknown): MessagePage | null {
  const { items, hasMore, nextBefore } = isRecord(answer) ? answer : { items: answer }
  if (!Array.isArray(items) || (items === answer && items.length === 0)) return null
  const messages = recordsOf(items).map((item): JsonRecord => shaped(item, MESSAGE))
  return {
    items: messages.filter(isMessage),
    hasMore: Boolean(hasMore),
    nextBefore: textOf(nextBefore) || null,
  }
}

const isMessage = (message: JsonRecord): message is JsonRecord & DisplayMessage =>
  Boolean(message['role'])

async function fetchPage(id: string, before?: string, waiting?: Waiting): Promise<unknown> {
  const query = { limit: MESSAGE_PAGE_SIZE, before }
  return apiJson(withQuery(route`/conversations/${id}/items`, query), waiting)
}

export interface MessagePaging {
  readonly hasMoreMessages: boolean
  /** Where the next older page ends. */
  readonly messagesCursor: string | null
}
const pagingOf = ({ hasMore, nextBefore }: MessagePage): MessagePaging => ({
  hasMoreMessages: hasMore,
  messagesCursor: nextBefore,
})

/** Stored messages as the chat shows them, with the steps of each turn and why one failed. */
const mapConversationItems = (items: readonly DisplayMessage[]): readonly DisplayMessage[] =>
  replayHistoryTurns(stripContextFromHistory(items))

/** The messages before a page. Null without a cursor, and when they cannot be had now. */
export async function fetchOlderMessages(
  id: string,
  before: string | null | undefined,
  waiting: Waiting = {},
): Promise<(MessagePaging & { readonly messages: readonly DisplayMessage[] }) | null> {
  if (!before) return null
  try {
    const page = normalizeItemsPage(await fetchPage(id, before, waiting))
    return page && { messages: stripContextFromHistory(page.items), ...pagingOf(page) }
  } catch {
    return null
  }
}

// --- Tasks ----------------------------------------------------------------------------------

function conversationToTask(
  row: JsonRecord,
  page: MessagePage = EMPTY_PAGE,
  messagesStatus: TaskRecord['messagesStatus'] = 'loaded',
): TaskRecord {
  const id = textOf(row['id'])
  const field = (name: string) => textOf(row[name]) || null
  const title = stripContextMarker(field('title') ?? field('preview') ?? '')
  return {
    id,
    title: title || id || sharedTranslator('app')('common.untitledTask'),
    subtitle: '',
    status: 'idle',
    messages: mapConversationItems(page.items),
    messagesStatus,
    projectName: field('project'),
    projectId: field('projectId'),
    projectPath: field('projectPath'),
    harness: field('harness'),
    model: field('model'),
    reasoningEffort: field('reasoningEffort'),
    attachments: [],
    disabledConnections: readConnections(row['disabled_connections'] ?? row['disabledConnections']),
    browserOff: isBrowserOff(id),
    pinned: false,
    scheduledId: field('scheduled_id') ?? field('scheduledId'),
    updatedAt: timeOf(row['updatedAt']),
    createdAt: timeOf(row['createdAt']),
  }
}

const timeOf = (value: unknown): string | number | null =>
  typeof value === 'string' || typeof value === 'number' ? value : null

function readConnections(value: unknown): readonly ConnectionRef[] | undefined {
  if (!Array.isArray(value)) return undefined
  return recordsOf(value).flatMap(({ engine, name }) =>
    typeof engine === 'string' && typeof name === 'string'
      ? [{ engine: engine.trim(), name: name.trim() }]
      : [],
  )
}

const loadedTask = (row: JsonRecord, page: MessagePage): TaskRecord => ({
  ...conversationToTask(row, page),
  ...pagingOf(page),
})

async function listConversations(limit = LISTED_CONVERSATIONS): Promise<readonly JsonRecord[]> {
  const query = { project: 'all', limit }
  const path = withQuery('/conversations/', query)
  const { conversations } = await apiRecord(path)
  if (!Array.isArray(conversations)) throw unexpectedAnswer(path)
  return recordsOf(conversations)
}

/**
 * The conversations as the server lists them. None when it cannot be asked.
 * @planned
 */
export const fetchConversationList = (): Promise<readonly JsonRecord[]> =>
  listConversations().catch(() => [])

type PageReport = (id: string, messages: readonly DisplayMessage[], paging: MessagePaging) => void

interface SessionOptions {
  /** Hears of the messages of the most recent tasks. */
  readonly onItems?: PageReport
  /** Also those that nobody has touched for long. */
  readonly all?: boolean
}

/** The tasks, still without messages. */
export async function fetchSessions({ onItems, all = false }: SessionOptions = {}): Promise<
  readonly TaskRecord[] | { readonly error: true; readonly status: number }
> {
  try {
    const rows = await listConversations(all ? ALL_CONVERSATIONS : undefined)
    if (onItems) prefetchPages(rows, onItems)
    return rows.flatMap(listedTask)
  } catch (error) {
    return { error: true, status: refusalStatus(error) }
  }
}

function listedTask(row: JsonRecord): readonly TaskRecord[] {
  try {
    return [conversationToTask(row, EMPTY_PAGE, 'loading')]
  } catch (error) {
    const event = 'fetchsessions_skipped_a_malformed_conversation_row'
    diagnostic(SCOPE, 'WARNING', event, { id: row['id'] }, error)
    return []
  }
}

/** Loads the first pages of the most recent tasks, until one cannot be had. */
function prefetchPages(rows: readonly JsonRecord[], onItems: PageReport): void {
  const ids = rows.slice(0, PREFETCH_CONVERSATIONS).map(({ id }) => textOf(id))
  const queue = ids.filter((id) => id !== '')
  const loadNext = async (): Promise<void> => {
    const id = queue.shift()
    if (id === undefined) return
    const answer = await fetchPage(id).catch(() => null)
    if (answer === null) {
      queue.length = 0
      return
    }
    // The next page is on its way while this one is replayed.
    void loadNext()
    const page = normalizeItemsPage(answer)
    if (!page) return
    try {
      onItems(id, mapConversationItems(page.items), pagingOf(page))
    } catch (error) {
      diagnostic(SCOPE, 'WARNING', 'prefetched_page_refused', error)
    }
  }
  for (let worker = 0; worker < PREFETCH_CONCURRENCY; worker += 1) void loadNext()
}

/** A task with its newest messages. Null when either cannot be had. */
export async function fetchSession(id: string, waiting: Waiting = {}): Promise<TaskRecord | null> {
  try {
    const [row, answer] = await Promise.all([
      fetchConversation(id, waiting),
      fetchNewest(id, waiting),
    ])
    const page = normalizeItemsPage(answer)
    return page && loadedTask(row, page)
  } catch {
    return null
  }
}

const fetchConversation = (id: string, waiting: Waiting) =>
  apiRecord(route`/conversations/${id}`, waiting)
const fetchNewest = (id: string, waiting: Waiting) => fetchPage(id, undefined, waiting)

export type SessionResult =
  | { readonly status: 'ok'; readonly task: TaskRecord }
  | { readonly status: 'not_found' }
  /** `code` is the status of the refusal, 0 without an answer. */
  | { readonly status: 'unavailable'; readonly code: number }

/** The same for callers that must tell a task that is gone from one that cannot be had now. */
export async function fetchSessionResult(
  id: string,
  waiting: Waiting = {},
): Promise<SessionResult> {
  const newest = whenRefused([404], { items: [] }, fetchNewest(id, waiting))
  const [row, page] = await Promise.allSettled([fetchConversation(id, waiting), newest])
  if (row.status === 'rejected') {
    const code = refusalStatus(row.reason)
    return code === 404 ? { status: 'not_found' } : { status: 'unavailable', code }
  }
  if (page.status === 'rejected') {
    return { status: 'unavailable', code: refusalStatus(page.reason) }
  }
  const items = normalizeItemsPage(page.value)
  // An empty task in place of one that could not be read would look like a lost one.
  return items && textOf(row.value['id'])
    ? { status: 'ok', task: loadedTask(row.value, items) }
    : { status: 'unavailable', code: 0 }
}

const STATUS_WORDS: Readonly<Record<number, 'not_found' | 'forbidden'>> = {
  403: 'forbidden',
  404: 'not_found',
}

export const fetchConversationStatus = (
  id: string,
  waiting: Waiting = {},
): Promise<'ok' | 'not_found' | 'forbidden' | 'unavailable'> =>
  fetchConversation(id, waiting).then(
    () => 'ok',
    (error: unknown) => STATUS_WORDS[refusalStatus(error)] ?? 'unavailable',
  )

/** An id for a task that needs one before its first turn, to attach files for example. */
export function allocateConversationId(): string {
  // Pages that are not served securely have random bytes at most.
  if (typeof globalThis.crypto?.randomUUID === 'function') return crypto.randomUUID()
  if (typeof globalThis.crypto?.getRandomValues !== 'function') return idOfThisMoment()
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  const digits = Array.from(bytes, (byte, index) => {
    const marked = index === 6 ? (byte & 0x0f) | 0x40 : index === 8 ? (byte & 0x3f) | 0x80 : byte
    return marked.toString(16).padStart(2, '0')
  }).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

const idOfThisMoment = (): string => {
  const nanoseconds = Math.floor((globalThis.performance?.now() ?? 0) * 1_000_000)
  return `${Date.now().toString(36)}-${nanoseconds.toString(36)}`
}

export interface NewConversation {
  readonly project?: string | null
  readonly projectId?: string | null
  readonly topic?: string | null
  readonly harness?: string | null
  readonly model?: string | null
}

export async function createConversation(
  fields: NewConversation = {},
): Promise<JsonRecord & { readonly id: string }> {
  const { project, projectId, topic, harness, model } = fields
  const body = { project, projectId, topic, harness, model }
  const row = await apiRecord('/conversations/', sending('POST', body))
  const id = textOf(row['id'])
  if (!id) throw unexpectedAnswer('/conversations/')
  return { ...row, id }
}

export const renameConversation = (id: string, title: string): Promise<unknown> =>
  apiJson(route`/conversations/${id}`, sending('PATCH', { title }))

/** Its `status` is "gone" when there was nothing to delete any more, as with every deletion here. */
export const deleteConversation = (id: string): Promise<JsonRecord> => {
  const request = { method: 'DELETE', failure: 'Delete failed' }
  return whenRefused([404], { status: 'gone', id }, apiRecord(route`/conversations/${id}`, request))
}

/** Deletes a question with all that answered it. */
export async function deleteConversationTurn(id: string, messageId: string): Promise<JsonRecord> {
  const request = apiRecord(route`/conversations/${id}/turns/${messageId}`, {
    method: 'DELETE',
    failure: 'Delete turn failed',
    timeoutMs: DELETE_TURN_TIMEOUT_MS,
  })
  try {
    return await whenRefused([404], { status: 'gone', id, messageId }, request)
  } catch (error) {
    if (!isAbort(error)) throw error
    const seconds = DELETE_TURN_TIMEOUT_MS / 1000
    const message = `The delete request timed out after ${seconds} seconds.`
    throw Object.assign(new Error(message, { cause: error }), { code: 'timeout' })
  }
}

/** @param moveObjects takes along what the task made */
export const moveTaskToProject = (
  id: string,
  project: string,
  moveObjects = true,
): Promise<unknown> =>
  apiJson(route`/conversations/${id}/move`, sending('POST', { project, moveObjects }))
