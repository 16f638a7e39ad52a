/** A discussion about a place of an artifact, as the app shows it. */
import { asRecord, isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { parseTime } from '../turn/parse-time'

export interface Said {
  readonly id: string
  readonly text: string
  readonly email: string
  readonly userId: string
  readonly isEdited: boolean
  /** Milliseconds since the epoch, or 0. */
  readonly at: number
}

export interface Thread extends Said {
  /** Empty for all of the artifact. */
  readonly selector: string
  readonly status: string
  readonly version: number
  readonly updatedAt: string
  readonly replies: readonly Said[]
}

/** The server writes times as texts, or as seconds. */
const timeIn = (value: unknown): number =>
  typeof value === 'number' ? value * 1000 : (parseTime(textOf(value)) ?? 0)

function readSaid(said: JsonRecord, id: unknown, at: unknown): Said {
  const author = asRecord(said['author'])
  return {
    id: textOf(id),
    text: textOf(said['text']),
    email: textOf(author['email']),
    userId: textOf(author['user_id']),
    isEdited: Boolean(said['edited_at']),
    at: timeIn(at),
  }
}

export function readThread(thread: JsonRecord): Thread {
  const payload = asRecord(thread['payload'])
  const { selector } = thread
  return {
    ...readSaid(payload, thread['id'], thread['created_at'] ?? thread['updated_at']),
    selector: isRecord(selector) ? JSON.stringify(selector) : textOf(selector),
    status: textOf(thread['status']),
    version: Number(thread['version']) || 0,
    updatedAt: textOf(thread['updated_at']),
    replies: recordsOf(payload['replies']).map((reply) =>
      readSaid(reply, reply['id'], reply['created_at']),
    ),
  }
}

export const isOpenThread = ({ status }: Thread): boolean =>
  status !== 'resolved' && status !== 'dismissed'

/**
 * Takes over what became of a thread. The same change may come twice, in either order: an older version
 * changes nothing.
 */
export function mergeThread(threads: readonly Thread[], thread: Thread): readonly Thread[] {
  if (!thread.id) return threads
  const known = threads.find(({ id }) => id === thread.id)
  if (!known) return [...threads, thread]
  if (known.version >= thread.version) return threads
  return threads.map((one) => (one === known ? thread : one))
}

/** Open ones first, each part with its newest first. */
export const inOrder = (threads: readonly Thread[]): readonly Thread[] =>
  threads.toSorted((a, b) => Number(isOpenThread(b)) - Number(isOpenThread(a)) || b.at - a.at)
