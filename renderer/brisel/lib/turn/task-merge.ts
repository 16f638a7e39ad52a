/**
 * Brings together what the server answers and what this window holds. The window knows of rows that
 * no server has yet: a turn that streams, a message just sent, an error, older pages.
 */
import { keysIn } from './arrival'
import { isFailure, withoutPlaceholderRows, withoutStreamingRows } from './history'
import { parseTime } from './parse-time'
import type { DisplayMessage, TaskRecord } from './types'

const isStreaming = ({ role }: Pick<DisplayMessage, 'role'>): boolean => role === '_streaming'
const answersIn = (messages: readonly DisplayMessage[]): number =>
  messages.filter(({ role }) => role === 'assistant').length

/** @param server the answered list, or whatever says that it could not be read */
export function mergeServerTasks(
  server: unknown,
  local: readonly TaskRecord[] | null | undefined,
): readonly TaskRecord[] {
  const known = Array.isArray(local) ? local : []
  if (!Array.isArray(server)) return known
  const tasks: readonly TaskRecord[] = server
  const localById = new Map(known.map((task: TaskRecord) => [task.id, task]))
  const merged = tasks.map((task) => {
    const held = localById.get(task.id)
    return held ? mergeTask(task, held) : task
  })
  const answered = new Set(tasks.map(({ id }) => id))
  const ours: readonly TaskRecord[] = known.filter(({ id }: TaskRecord) => !answered.has(id))
  // A list may tell of the newest tasks alone, and of the newest runs of a schedule. What was read of the
  // others stays behind them.
  const isOlder = olderThan(tasks)
  const older = ours.filter(isOlder).toSorted((one, other) => timeOf(other) - timeOf(one))
  return [...ours.filter((task) => !isOlder(task)).toReversed(), ...merged, ...older]
}

/** Whether a task was changed before all of these, or a run before all runs of its schedule. */
function olderThan(tasks: readonly TaskRecord[]): (task: TaskRecord) => boolean {
  const oldest = new Map<string | null | undefined, number>()
  let first = Infinity
  for (const task of tasks) {
    const time = timeOf(task)
    first = Math.min(first, time)
    oldest.set(task.scheduledId, Math.min(time, oldest.get(task.scheduledId) ?? Infinity))
  }
  return (task) => {
    const limit = (task.scheduledId && oldest.get(task.scheduledId)) || first
    return Number.isFinite(limit) && timeOf(task) < limit
  }
}

const timeOf = ({ updatedAt }: TaskRecord): number => parseTime(updatedAt) ?? Infinity

function mergeTask(server: TaskRecord, local: TaskRecord): TaskRecord {
  const holdsMessages = local.messages.length > 0
  const localTime = parseTime(local.updatedAt) ?? 0
  return {
    ...server,
    model: local.model ?? server.model ?? null,
    reasoningEffort: local.reasoningEffort ?? server.reasoningEffort ?? null,
    usageNotices: local.usageNotices?.length ? local.usageNotices : undefined,
    messagesStatus: local.messagesStatus ?? (holdsMessages ? 'loaded' : server.messagesStatus),
    hasMoreMessages: local.hasMoreMessages ?? server.hasMoreMessages,
    messagesCursor: local.messagesCursor ?? server.messagesCursor,
    disabledConnections: local.disabledConnections ?? server.disabledConnections ?? [],
    updatedAt: localTime >= (parseTime(server.updatedAt) ?? 0) ? local.updatedAt : server.updatedAt,
    ...(holdsMessages && local.attachments?.length && { attachments: local.attachments }),
    ...(keepsOwnMessages(server, local) && {
      messages: local.messages,
      status: local.status ?? server.status,
    }),
  }
}

/** Unless the server has more answers, this window's messages are the richer ones. */
const keepsOwnMessages = (server: TaskRecord, local: TaskRecord): boolean =>
  local.messages.some(isStreaming) ||
  (local.messages.length > 0 && answersIn(local.messages) >= answersIn(server.messages))

// --- Messages -------------------------------------------------------------------------------

type Messages = readonly DisplayMessage[]
type IdSet = Pick<ReadonlySet<string>, 'has'>

/**
 * The task's messages after the newest page of the server was read.
 * @param knownIds what the window held before the turn that is being settled
 */
export function mergeMessagePage(
  localMessages: Messages | null | undefined,
  serverPage: Messages | null | undefined,
  knownIds?: IdSet | null,
): Messages {
  const local = withStoredIds(localMessages ?? [], serverPage ?? [])
  if (!serverPage?.length) return local
  if (local.length === 0) return serverPage
  const live = local.filter(isStreaming)
  // The window's own live row tells more than the place that the page holds for one.
  const page =
    live.length > 0 ? withoutPlaceholderRows(withoutStreamingRows(serverPage)) : serverPage

  const first = page.find(({ id }) => id)
  if (!first) return local
  const unsent = new Set(neverStored(local))
  const stored = local.filter((row) => !isStreaming(row) && !unsent.has(row))
  const start = stored.findIndex(({ id }) => id === first.id)
  // Nobody knows what stood between them and a page that doesn't connect.
  const known = start === -1 ? [] : stored
  const tail = withoutToldFailures(tailOf(known, page, knownIds), page)
  return withUnsent([...known.slice(0, start), ...page, ...tail, ...live], local)
}

/** The window's messages with the ids that they have by now. The very same list where there is no news. */
export function withStoredIds(local: Messages, page: Messages): Messages {
  const keys = keysIn(page)
  const isNews = ({ id, role, local_key: key }: DisplayMessage) =>
    !id && role === 'user' && Boolean(key && keys.has(key))
  if (!local.some(isNews)) return local
  const ids = new Map(page.map(({ id, local_key: key }) => [key, id]))
  const held = new Set(local.map(({ id }) => id))
  return local.flatMap((row) => {
    if (!isNews(row)) return [row]
    // One that joined a turn is a step of its answer.
    const id = ids.get(row.local_key)
    return id && !held.has(id) ? [{ ...row, id }] : []
  })
}

/** The messages that the server does not have, each with what stands below it. */
export function neverStored(local: Messages, isStored = (_id: string): boolean => true): Messages {
  let isOwn = false
  return local.filter(({ id, role }) => {
    if (id ? isStored(id) : isStreaming({ role })) isOwn = false
    else if (id || role === 'user') isOwn = true
    return isOwn
  })
}

/** They stay where they stood, and at the end where nothing came after them. */
export function withUnsent(merged: Messages, local: Messages): Messages {
  return neverStored(local).reduce((rows, own) => {
    const later = new Set(local.slice(local.indexOf(own) + 1).flatMap(({ id }) => id ?? []))
    const next = rows.findIndex((row) => isStreaming(row) || (row.id && later.has(row.id)))
    return rows.toSpliced(next === -1 ? rows.length : next, 0, own)
  }, merged)
}

/** What the window holds beyond the page. */
function tailOf(local: Messages, page: Messages, knownIds: IdSet | null | undefined): Messages {
  const lastHeld = local.findLastIndex(({ id }) => id)
  if (local[lastHeld]?.id === page.findLast(({ id }) => id)?.id) return local.slice(lastHeld + 1)
  if (!knownIds) return []
  const inPage = new Set(page.flatMap(({ id }) => id ?? []))
  const lastShared = local.findLastIndex(({ id }) => id !== undefined && inPage.has(id))
  // Rows without an id belong to the message before them.
  let isFresh = false
  return local.slice(lastShared + 1).filter(({ id }) => {
    if (id) isFresh = !inPage.has(id) && !knownIds.has(id)
    return isFresh
  })
}

/** The page ends with the failures that it tells of itself: the window's own are the same ones. */
function withoutToldFailures(tail: Messages, page: Messages): Messages {
  const told = page.length - 1 - page.findLastIndex(({ id }) => id)
  const firstKept = tail.findIndex((row, index) => index >= told || row.id || !isFailure(row))
  return firstKept === -1 ? [] : tail.slice(firstKept)
}

export type Paging = Required<Pick<TaskRecord, 'hasMoreMessages' | 'messagesCursor'>>
type Paged = Pick<TaskRecord, 'messages' | 'hasMoreMessages' | 'messagesCursor'>

/** Whose word counts on older messages: the window's, unless the page does not connect to it. */
export function pagingAfterMerge(local: Paged, page: Paged): Paging {
  const first = page.messages.find(({ id }) => id)
  const isConnected = !first || local.messages.some(({ id }) => id === first.id)
  const { hasMoreMessages, messagesCursor } =
    isConnected && typeof local.hasMoreMessages === 'boolean' ? local : page
  return { hasMoreMessages: hasMoreMessages ?? false, messagesCursor: messagesCursor ?? null }
}
