/**
 * What was sent and has not reached the server yet. Each page keeps its own, and holds a lock for as long as
 * it lives: what belongs to a free one was left behind, and another page may have it.
 */
import { isRecord } from '../../../shared/json'
import { organizationRecord } from '../organization/organization-storage'
import { removeAllStored } from '../storage'

export interface UnsentMessage {
  readonly id: string
  readonly taskId: string
  readonly text: string
  /** When it left for the server, which may have it after all. Null while it waits here. */
  readonly sentAt: number | null
  /** A turn had taken it, and nobody knows whether that was stored. */
  readonly isTaken?: boolean
}

const BASE = 'vekko.composerDrafts.unsent.'

const pageId = Math.random().toString(36).slice(2)
const recordOf = (page: string) => organizationRecord(BASE + page)
const lockOf = (page: string): string => BASE + page

const isMessage = (value: unknown): value is UnsentMessage =>
  isRecord(value) &&
  [value['id'], value['taskId'], value['text']].every((text) => typeof text === 'string')

let isCleared = false

export function keepUnsentMessages(messages: readonly UnsentMessage[]): void {
  if (isCleared) return
  if (messages.length > 0) recordOf(pageId).write({ messages })
  else recordOf(pageId).remove()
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
  const take = async (page: string) => {
    const stored = recordOf(page).read('messages')
    const messages = Array.isArray(stored) ? stored.filter(isMessage) : []
    if (messages.length > 0) await adopt(messages)
    recordOf(page).remove()
  }
  for (const page of pagesWithRecords()) {
    if (navigator.locks) void navigator.locks.request(lockOf(page), () => take(page))
    else void take(page)
  }
  void navigator.locks?.request(lockOf(pageId), () => new Promise(() => undefined))
}

function pagesWithRecords(): readonly string[] {
  try {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(BASE))
    const pages = keys.map((key) => key.slice(BASE.length).split(':', 1)[0] ?? '')
    return [...new Set(pages)].filter((page) => page !== pageId)
  } catch {
    return []
  }
}
