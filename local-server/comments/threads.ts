import { randomUUID } from 'node:crypto'
import type { JsonRecord } from '../../shared/json'
import type { EventChannel } from '../../node/http/replies'
import type { Collection, Item } from '../../node/collection'

/** Whoever writes a comment, as readers see them. */
export interface Author {
  readonly user_id: string
  readonly email: string
}

interface Reply extends Item {
  readonly text: string
  readonly author: Author
  readonly created_at: string
  readonly edited_at: string | null
}

/** A discussion about a place of an artifact, or about all of it. */
export interface Thread extends Item {
  /** What it belongs to. */
  readonly subject: string
  readonly selector: unknown
  readonly kind: string
  readonly revisionId: string | null
  readonly status: string
  /** Grows with every change. */
  readonly version: number
  readonly created_at: string
  readonly updated_at: string
  readonly actor_user_id: string
  /** Others could read it once, and will again when its subject is shared anew. */
  readonly wasShared?: boolean
  readonly payload: {
    readonly text: string
    readonly author: Author
    readonly edited_at: string | null
    readonly replies: readonly Reply[]
  }
}

/** When somebody last looked at what a thing's readers say. */
export interface ReadMark extends Item {
  readonly at: string
}

export interface NewThread {
  readonly selector: unknown
  readonly text: string
  readonly kind: string
  readonly revisionId: string | null
}

/** The discussions of one thing. */
export interface Threads {
  readonly all: () => readonly Thread[]
  readonly get: (id: string) => Thread | undefined
  readonly create: (author: Author, thread: NewThread) => Promise<Thread>
  /** @param isNews where it opens again what was resolved */
  readonly reply: (thread: Thread, author: Author, text: string, isNews: boolean) => Promise<Thread>
  readonly setStatus: (thread: Thread, author: Author, status: string) => Promise<Thread>
  readonly edit: (thread: Thread, text: string) => Promise<Thread>
  readonly editReply: (
    thread: Thread,
    author: Author,
    reply: string,
    text: string,
  ) => Promise<Thread>
  readonly removeReply: (thread: Thread, author: Author, reply: string) => Promise<Thread>
  readonly remove: (thread: Thread) => Promise<void>
  /** Threads in which others have written since. */
  readonly unread: (reader: string) => number
  readonly markRead: (reader: string) => Promise<void>
  /** Begins with what has changed since a time. */
  readonly follow: (channel: EventChannel, since: string) => () => void
  /** For a thing that moves to another server with all that was said about it. */
  readonly takeOver: (threads: readonly Thread[]) => Promise<void>
  /** For what has gone elsewhere, or is no more. */
  readonly forget: (isGone?: (thread: Thread) => boolean) => Promise<void>
}

export interface Discussions {
  /** @param isMeant for a reader who may not see all of them */
  readonly of: (subject: string, isMeant?: (thread: Thread) => boolean) => Threads
}

/** Whether somebody has written in it. */
export const takesPart = (reader: string, { payload }: Thread): boolean =>
  [payload, ...payload.replies].some(({ author }) => author.user_id === reader)

const now = () => new Date().toISOString()

export function openDiscussions(
  threads: Collection<Thread>,
  marks: Collection<ReadMark>,
): Discussions {
  const followers = new Map<string, Map<EventChannel, (thread: Thread) => boolean>>()
  const tell = (thread: Thread, event: JsonRecord) => {
    for (const [channel, isMeant] of followers.get(thread.subject) ?? []) {
      if (isMeant(thread)) channel.send(event)
    }
  }
  const save = async (thread: Thread, type: string) => {
    const saved = await threads.put(thread)
    tell(saved, { ...saved, type })
    return saved
  }
  const change = (thread: Thread, actor: string, fields: Partial<Thread>) =>
    save(
      {
        ...thread,
        ...fields,
        version: thread.version + 1,
        updated_at: now(),
        actor_user_id: actor,
      },
      'thread.updated',
    )
  const withReplies = (
    thread: Thread,
    actor: string,
    replies: (before: readonly Reply[]) => readonly Reply[],
    fields: Partial<Thread> = {},
  ) => {
    const { payload } = thread
    const changed = { ...payload, replies: replies(payload.replies) }
    return change(thread, actor, { ...fields, payload: changed })
  }

  return {
    of(subject, isMeant = () => true) {
      const own = () =>
        threads.all().filter((thread) => thread.subject === subject && isMeant(thread))
      const markOf = (reader: string) => `${subject}|${reader}`
      return {
        all: own,
        get: (id) => own().find((thread) => thread.id === id),
        create: (author, { text, ...thread }) =>
          save(
            {
              ...thread,
              id: randomUUID(),
              subject,
              status: 'open',
              version: 1,
              created_at: now(),
              updated_at: now(),
              actor_user_id: author.user_id,
              payload: { text, author, edited_at: null, replies: [] },
            },
            'thread.created',
          ),
        reply: (thread, author, text, isNews) =>
          withReplies(
            thread,
            author.user_id,
            (before) => [
              ...before,
              { id: randomUUID(), text, author, created_at: now(), edited_at: null },
            ],
            isNews && thread.status === 'resolved' ? { status: 'open' } : {},
          ),
        setStatus: (thread, { user_id }, status) => change(thread, user_id, { status }),
        edit: (thread, text) =>
          change(thread, thread.payload.author.user_id, {
            payload: { ...thread.payload, text, edited_at: now() },
          }),
        editReply: (thread, { user_id }, reply, text) =>
          withReplies(thread, user_id, (before) =>
            before.map((one) => (one.id === reply ? { ...one, text, edited_at: now() } : one)),
          ),
        removeReply: (thread, { user_id }, reply) =>
          withReplies(thread, user_id, (before) => before.filter(({ id }) => id !== reply)),
        async remove(gone) {
          await threads.remove(({ id }) => id === gone.id)
          tell(gone, { type: 'thread.deleted', id: gone.id })
        },
        unread(reader) {
          const since = marks.get(markOf(reader))?.at ?? ''
          return own().filter(
            ({ actor_user_id, updated_at }) => actor_user_id !== reader && updated_at > since,
          ).length
        },
        async markRead(reader) {
          await marks.put({ id: markOf(reader), at: now() })
        },
        follow(channel, since) {
          for (const thread of own().filter(({ updated_at }) => updated_at > since)) {
            channel.send({ ...thread, type: 'thread.updated' })
          }
          const listening = followers.get(subject) ?? new Map()
          followers.set(subject, listening.set(channel, isMeant))
          return () => listening.delete(channel)
        },
        async takeOver(moved) {
          for (const thread of moved) {
            const known = threads.get(thread.id)
            // Who has read a comment elsewhere knows its id.
            const isOthers = known !== undefined && known.subject !== subject
            const isNewer = thread.version > (known?.version ?? 0)
            if (isNewer && !isOthers) await threads.put({ ...thread, subject })
          }
        },
        async forget(isGone = () => true) {
          await threads.remove((thread) => thread.subject === subject && isGone(thread))
          // Whoever follows them asks again, and hears where they are now.
          for (const channel of followers.get(subject)?.keys() ?? []) channel.end()
        },
      }
    },
  }
}
