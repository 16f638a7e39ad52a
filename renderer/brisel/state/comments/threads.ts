/** What people say about an artifact, while it is open: their list, followed as it grows. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore, type Store } from '../../../lib/store'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { refusalStatus } from '../../api/core'
import {
  addCommentReply,
  createCommentThread,
  deleteCommentReply,
  deleteCommentThread,
  editCommentReply,
  editCommentThread,
  listCommentThreads,
  markCommentsRead,
  openCommentsStream,
  setCommentThreadStatus,
} from '../../api/publishing/comments'
import { mergeThread, readThread, type Thread } from '../../lib/comments/thread'

export interface CommentsState {
  /**
   * A read of the list replaces them all; events and answers to the person's own changes alter one
   * at a time.
   */
  readonly threads: readonly Thread[]
  /** What went wrong last, for a moment. */
  readonly error: string
  /** The person has to sign in again. */
  readonly expired: boolean
  /**
   * Null until an answer names one. A later answer without one leaves the last known in place.
   */
  readonly viewer: { readonly userId: string; readonly isReviewer: boolean } | null
  /**
   * This and the next are true where the server says exactly `true`; a missing capability counts
   * as no.
   */
  readonly canResolve: boolean
  readonly canAddressWithAgent: boolean
  /**
   * The server's number, not a count of what is in `threads`. It is set to 0 here once marking as
   * read has succeeded.
   */
  readonly unreadCount: number
}

export interface NewThread {
  readonly selector: string | null
  readonly text: string
  readonly revisionId: string | null
}

export interface CommentThreads {
  readonly state: Store<CommentsState>
  /** The name under which is kept what was begun and not sent, about a thread, some words, or all of it. */
  readonly draftOf: (about: string) => string
  /** Each answers whether it was done. What kept it from that is in `error`. */
  readonly create: (thread: NewThread) => Promise<boolean>
  readonly reply: (id: string, text: string) => Promise<boolean>
  readonly setStatus: (id: string, status: string) => Promise<boolean>
  readonly edit: (id: string, text: string) => Promise<boolean>
  readonly remove: (id: string) => Promise<boolean>
  readonly editReply: (id: string, reply: string, text: string) => Promise<boolean>
  readonly removeReply: (id: string, reply: string) => Promise<boolean>
  readonly markRead: () => void
  /**
   * Shows an error from outside this store in the same place and for the same time as its own.
   */
  readonly fail: (error: string) => void
  /** Follows them until the returned function is called. */
  readonly begin: (onNews?: (thread: Thread) => void) => () => void
}

const NOTHING: CommentsState = {
  threads: [],
  error: '',
  expired: false,
  viewer: null,
  canResolve: false,
  canAddressWithAgent: false,
  unreadCount: 0,
}
const ERROR_MS = 6000
/** So much of some words tells them from others. */
const NAME_LENGTH = 80
const LONGEST_WAIT_MS = 30_000
const READ_RETRY_MS = 4000
const READ_RETRIES = 3

/**
 * Trying again does not help against these, so they lead to `expired` where other failures are
 * retried.
 */
const isRefused = (error: unknown): boolean => [401, 403].includes(refusalStatus(error))

interface Listener {
  /** Reads the whole list, and answers from when on to hear of changes. */
  readonly read: () => Promise<string>
  readonly onEvent: (event: JsonRecord) => void
  /**
   * Takes the place of a retry: after a refused read nothing more is scheduled.
   */
  readonly onExpired: () => void
  readonly onFailed: (error: unknown) => void
}

/** Listens until the returned function is called. After a break it begins anew, ever more slowly. */
function listen(kind: string, id: string, listener: Listener): () => void {
  // The end may come during a read, during a wait or with a stream open. The signal covers the
  // first, the timer and the stream's own controller the other two.
  const end = new AbortController()
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let stream: AbortController | undefined

  // Serves a failed read and a broken stream alike. Both start over with `follow`, which reads the
  // list again, so that changes made during the break are not lost.
  const again = () => {
    if (end.signal.aborted) return
    // Waits 1, 2, 4, 8 and 16 seconds, then 30, where doubling would give 32.
    const wait = Math.min(LONGEST_WAIT_MS, 1000 * 2 ** failures)
    failures += 1
    timer = setTimeout(() => void follow(), wait)
  }
  const onEvent = (event: JsonRecord) => {
    if (end.signal.aborted) return
    // An event shows that the stream works, so the next break waits one second again. Merely
    // opening it resets nothing: a stream that breaks before its first event is retried ever more
    // slowly.
    failures = 0
    listener.onEvent(event)
  }
  async function follow() {
    try {
      // Has to come before the stream, which needs the time of the newest thread to begin from.
      const since = await listener.read()
      // Ended during the read: a stream opened now would come too late for the abort below and
      // stay open.
      if (end.signal.aborted) return
      const { onExpired } = listener
      stream = openCommentsStream(kind, id, since, { onEvent, onError: again, onExpired })
    } catch (error) {
      if (end.signal.aborted) return
      if (isRefused(error)) return listener.onExpired()
      listener.onFailed(error)
      again()
    }
  }
  void follow()
  return () => {
    end.abort()
    stream?.abort()
    clearTimeout(timer)
  }
}

/** @param keyOf names the artifact by its kind, a slash and its id. Some servers change that when it is shared. */
export function createCommentThreads(keyOf: () => string): CommentThreads {
  // Worked out for each request, as the name can change. The first slash alone divides: `p/a/b`
  // gives kind `p` and id `a/b`, and a name without a slash gives an empty id.
  const place = (): readonly [kind: string, id: string] => {
    const [kind = '', ...rest] = keyOf().split('/')
    return [kind, rest.join('/')]
  }
  const state = createStore(NOTHING)
  const set = changerOf(state)
  // An answer and an event can bring the same thread in either order; an older copy does not
  // replace a newer one.
  const merge = (thread: Thread) => set({ threads: mergeThread(state.get().threads, thread) })
  let errorTimer: ReturnType<typeof setTimeout> | undefined
  let readTimer: ReturnType<typeof setTimeout> | undefined
  // Numbers the counts, so that an answer overtaken by a later count or by marking as read is
  // dropped.
  const count = createLatest()

  function fail(error: string): void {
    // Otherwise the timer of an earlier error would clear this one before its six seconds are
    // over.
    clearTimeout(errorTimer)
    set({ error })
    errorTimer = setTimeout(() => set({ error: '' }), ERROR_MS)
  }
  const failed = (error: unknown, key: PlainTextKey<'artifacts'>) => {
    // Without an answer there are no words but the browser's own.
    const said = refusalStatus(error) > 0 ? messageOf(error) : ''
    fail(said || sharedTranslator('artifacts')(key))
  }
  // Common course of the person's changes: clears the last error, acts, and merges the thread that
  // comes back. A failure becomes a text in `error` and the answer false, so callers need no
  // catch.
  async function attempt(
    key: PlainTextKey<'artifacts'>,
    act: () => Promise<JsonRecord | null>,
  ): Promise<boolean> {
    set({ error: '' })
    try {
      const answer = await act()
      // Null means that there is no thread to merge, as after a deletion.
      if (answer) merge(readThread(answer))
      return true
    } catch (error) {
      failed(error, key)
      return false
    }
  }

  // Replaces the list and what the viewer may do, then gives `listen` the time to follow from.
  // Failures are left to `listen`, which decides between a retry and `expired`.
  async function read(): Promise<string> {
    const answer = await listCommentThreads(...place(), 'all')
    const threads = answer.threads.map(readThread)
    const { viewer, capabilities } = answer
    set({
      threads,
      error: '',
      viewer: viewer
        ? { userId: textOf(viewer['user_id']), isReviewer: viewer['role'] === 'reviewer' }
        : state.get().viewer,
      canResolve: capabilities?.['canResolve'] === true,
      canAddressWithAgent: capabilities?.['canAddressWithAgent'] === true,
      unreadCount: answer.unreadCount ?? 0,
    })
    // The times are compared as text, so they need a form that sorts by time, such as 2026-03-01
    // before 2026-03-04. An empty list gives an empty string.
    return (
      threads
        .map(({ updatedAt }) => updatedAt)
        .toSorted()
        .at(-1) ?? ''
    )
  }

  async function countUnread(): Promise<void> {
    const isLatest = count()
    // Asks for the whole list but takes the number alone; the threads themselves are kept up by
    // the events.
    const { unreadCount = 0 } = await listCommentThreads(...place(), 'all')
    if (isLatest()) set({ unreadCount })
  }

  function markRead(retries = 0): void {
    // A new call takes the place of a retry that still waits.
    clearTimeout(readTimer)
    markCommentsRead(...place()).then(
      () => {
        // Voids counts still under way, whose answers may be from before the reading and would
        // bring the old number back.
        count()
        set({ unreadCount: 0 })
      },
      (error: unknown) => {
        if (isRefused(error)) set({ expired: true })
        else if (retries < READ_RETRIES) {
          // Three retries, after 4, 8 and 12 seconds; then it gives up without a message and the
          // number stays.
          readTimer = setTimeout(() => markRead(retries + 1), READ_RETRY_MS * (retries + 1))
        }
      },
    )
  }

  const without = (threadId: string) =>
    set({ threads: state.get().threads.filter((one) => one.id !== threadId) })

  return {
    state,
    // For `p/a` and the words `x` this gives `comment:p:a:x`.
    draftOf: (about) => `comment:${place().join(':')}:${about.slice(0, NAME_LENGTH)}`,
    fail,
    async create({ selector, text, revisionId }) {
      if (text.trim() === '') return false
      // Taken from the last read list; while no viewer is known, the thread is sent as a `review`.
      const reviewer = state.get().viewer?.isReviewer === true
      const thread = { selector, text: text.trim(), revisionId }
      return attempt('comments.errors.post', () =>
        createCommentThread(...place(), { ...thread, kind: reviewer ? 'issue' : 'review' }),
      )
    },
    async reply(thread, text) {
      if (text.trim() === '') return false
      return attempt('comments.errors.reply', () =>
        addCommentReply(...place(), thread, text.trim()),
      )
    },
    setStatus: (thread, status) =>
      attempt('comments.errors.update', () => setCommentThreadStatus(...place(), thread, status)),
    async edit(thread, text) {
      if (text.trim() === '') return false
      return attempt('comments.errors.edit', () =>
        editCommentThread(...place(), thread, text.trim()),
      )
    },
    remove: (thread) =>
      attempt('comments.errors.delete', async () => {
        // Waited for first, so that a thread whose deletion fails stays in the list.
        await deleteCommentThread(...place(), thread)
        without(thread)
        return null
      }),
    async editReply(thread, reply, text) {
      if (text.trim() === '') return false
      return attempt('comments.errors.edit', () =>
        editCommentReply(...place(), thread, reply, text.trim()),
      )
    },
    // Unlike `remove`, this gets a thread back, which is merged as after an edit.
    removeReply: (thread, reply) =>
      attempt('comments.errors.delete', () => deleteCommentReply(...place(), thread, reply)),
    // Keeps the count of retries out of the callers' reach.
    markRead: () => markRead(),
    begin(onNews) {
      // An artifact from before comments has none.
      const [kind, id] = place()
      if (!id) return () => {}
      const onEvent = (event: JsonRecord) => {
        const thread = readThread(event)
        // Before the merge, which would put the deleted thread back.
        if (event['type'] === 'thread.deleted') return without(thread.id)
        merge(thread)
        // Where the event names nobody, the thread's own author counts as the one who acted. The
        // viewer's own changes, and those of nobody known, are merged above but are no news.
        const actor = textOf(event['actor_user_id']) || thread.userId
        if (!actor || actor === state.get().viewer?.userId) return
        // If this fails the old number stays; the news is told without waiting for it.
        void countUnread().catch(() => undefined)
        onNews?.(thread)
      }
      const end = listen(kind, id, {
        read,
        onEvent,
        onExpired: () => set({ expired: true }),
        onFailed: (error) => failed(error, 'comments.errors.load'),
      })
      return () => {
        end()
        clearTimeout(readTimer)
        clearTimeout(errorTimer)
      }
    },
  }
}
