/** Which of this window's messages the server has. */
import { isAddonStep } from './addons/steps'
import { messageTime } from './message-rules'
import { parseTime } from './parse-time'
import type { DisplayMessage, QueuedMessage } from './types'

type Messages = readonly DisplayMessage[]

/** The names of all that people wrote in a history. What joined a running turn is a step of it. */
export const keysIn = (history: Messages): ReadonlySet<string> =>
  new Set(
    history.flatMap(({ role, local_key: key, steps = [] }) =>
      role === 'user'
        ? (key ?? [])
        : steps
            .filter(isAddonStep)
            .flatMap(({ data }) => (isRead(data.state) && data.local_key) || []),
    ),
  )
const isRead = (state: string): boolean => state === 'read' || state === 'saved'

/** Of one machine's clock, as the server rounds it. */
const CLOCK_STEP_MS = 2000
export const isSince = (time: unknown, sentAt: number | null = 0): boolean =>
  (parseTime(time) ?? 0) > (sentAt ?? 0) - CLOCK_STEP_MS

type Sent = Pick<QueuedMessage, 'id' | 'text' | 'sentAt'>

/** Servers that keep no names have a message all the same: it is known by its words and its time. */
export function withOwnKeys(
  history: Messages,
  sent: readonly Sent[],
  held: Messages = [],
): Messages {
  const keys = keysIn(history)
  const unnamed = sent.filter(({ id }) => !keys.has(id))
  const known = new Map(held.map(({ id, local_key: key }) => [id, key]))
  return history.map((message) => {
    if (message.role !== 'user' || message.local_key) return message
    const name = known.get(message.id)
    if (name) return { ...message, local_key: name }
    const at = unnamed.findIndex(
      ({ text, sentAt }) =>
        text === message.content?.trim() && isSince(messageTime(message), sentAt),
    )
    const [own] = at === -1 ? [] : unnamed.splice(at, 1)
    return own ? { ...message, local_key: own.id } : message
  })
}
