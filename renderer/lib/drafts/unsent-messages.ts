/** What was sent and has not reached the server yet. */
import { asList, isRecord } from '../../../shared/json'
import { removeAllStored } from '../storage'
import { pageRecords } from './page-records'

export interface UnsentMessage {
  readonly id: string
  readonly taskId: string
  readonly text: string
  /** When it left for the server, which may have it after all. Null while it waits here. */
  readonly sentAt: number | null
  /** A turn had taken it, and nobody knows whether that was stored. */
  readonly isTaken?: boolean
  /** It answers a question of that turn. */
  readonly isAnswer?: boolean
  /** The server may not have heard of its task. */
  readonly isNew?: boolean
}

const BASE = 'vekko.composerDrafts.unsent.'

const records = pageRecords(BASE, Math.random().toString(36).slice(2))

const isMessage = (value: unknown): value is UnsentMessage =>
  isRecord(value) &&
  [value['id'], value['taskId'], value['text']].every((text) => typeof text === 'string')

let isCleared = false

export function keepUnsentMessages(messages: readonly UnsentMessage[]): void {
  if (isCleared) return
  const longestFirst = messages.toSorted((one, other) => other.text.length - one.text.length)
  // One huge text must not keep the others from being stored.
  const isKept = messages.some((_, leftOut) => {
    const tooLong = new Set(longestFirst.slice(0, leftOut))
    return records.own.write({ messages: messages.filter((message) => !tooLong.has(message)) })
  })
  if (!isKept) records.own.remove()
}

/** The page is about to reload for somebody else, and keeps nothing more. */
export function clearUnsentMessages(): void {
  isCleared = true
  removeAllStored((key) => key.startsWith(BASE))
}

/** Hands over what pages have left behind that are gone, each page's once, and forgets it then. */
export function adoptUnsentMessages(
  adopt: (messages: readonly UnsentMessage[]) => Promise<void>,
): void {
  const take = async (left: typeof records.own) => {
    const stored = left.read('messages')
    const messages = asList(stored).filter(isMessage)
    if (messages.length > 0) await adopt(messages)
  }
  void records.takeOver(take, true)
  records.holdLock()
}
