/** Rules about the rows of a transcript, over the messages without the live row. */
import { currentUiLocale, sharedTranslator } from '../../../lib/i18n'
import { isFailure } from './history'
import { parseTime } from './parse-time'
import type { DisplayMessage, TaskUsageNotice, TurnStep } from './types'

type Messages = readonly DisplayMessage[]

/** What was put back into the answer after a tool stands there, and not among the steps as well. */
export const stepsBeside = (steps: readonly TurnStep[], answer: string): readonly TurnStep[] =>
  steps.filter(({ badge, label }) => badge !== 'Note' || !answer.includes(label))

/** An answer that never began: what went wrong stands in its place. */
export function isSupersededAnswer(list: Messages, index: number): boolean {
  const message = list[index]
  return (
    message?.role === 'assistant' &&
    !message.content &&
    !message.steps?.length &&
    isFailure(list[index + 1])
  )
}

export const lastTurnIndex = (list: Messages): number =>
  list.findLastIndex(
    ({ role }, index) =>
      role === 'user' || (role === 'assistant' && !isSupersededAnswer(list, index)),
  )

export function isUnansweredPrompt(list: Messages, index: number): boolean {
  for (let next = index + 1; next < list.length; next += 1) {
    const role = list[next]?.role
    if (role === 'user') return true
    if (role === 'assistant') return isSupersededAnswer(list, next)
  }
  return true
}

/** Where the next question stands. */
export function endOfExchange(messages: Messages, start: number): number {
  const next = messages.findIndex(({ role }, index) => index > start && role === 'user')
  return next === -1 ? messages.length : next
}

/** Without a message that the server does not have, and all that stands below it. */
export function withoutUnsent(messages: Messages, key: string | null | undefined): Messages {
  const at = messages.findIndex(({ id, local_key: own }) => !id && key && own === key)
  return at === -1 ? messages : messages.toSpliced(at, endOfExchange(messages, at) - at)
}

/** A message that is sent once more stands at its new place alone. */
export const withPrompt = (messages: Messages, prompt: DisplayMessage): Messages => [
  ...withoutUnsent(messages, prompt.local_key),
  prompt,
]

/** The message under which the server deletes the exchange that a row belongs to. */
export function exchangeId(list: Messages, index: number): string | undefined {
  const at = list.findLastIndex(({ role }, place) => place <= index && role === 'user')
  const prompt = list[at]
  if (!prompt || isUnansweredPrompt(list, at)) return prompt?.id
  const answer = list.slice(at + 1).find(({ role }) => role === 'assistant')
  return answer?.id ?? prompt.id
}

/** The notices before each row, and those after the last. */
export function placeUsageNotices(
  list: Messages,
  notices: readonly TaskUsageNotice[] = [],
): readonly (readonly TaskUsageNotice[])[] {
  const slots = Array.from({ length: list.length + 1 }, (): TaskUsageNotice[] => [])
  for (const notice of notices) {
    const anchor = notice.anchorId === null ? list.length : idIndex(list, notice.anchorId)
    if (anchor === -1) continue
    const next = list.findIndex(
      ({ role, _unsent }, at) => at > anchor && role === 'user' && !_unsent,
    )
    slots[next === -1 ? list.length : next]?.push(notice)
  }
  return slots
}
const idIndex = (list: Messages, wanted: string): number =>
  list.findIndex(({ id }) => id === wanted)

/** A name for each row that stays while rows come in above it, and once it gets its id. */
export function rowKeys(list: Messages): readonly string[] {
  let lastId: string | null = null
  let sinceId = 0
  return list.map(({ id, role }, index) => {
    if (id) {
      lastId = id
      sinceId = 0
      return `m:${id}`
    }
    sinceId += 1
    return lastId === null ? `m:idx-${index}` : `after:${lastId}:${role}:${sinceId}`
  })
}

// --- Times ----------------------------------------------------------------------------------

/** The server notes an answer's time when it ends. Until it has told that, the window's own counts. */
export const messageTime = ({ createdAt, created_at, endedAt, startedAt }: DisplayMessage) =>
  createdAt ?? created_at ?? endedAt ?? startedAt ?? null

/** Formatters are slow to make. */
const formats = new Map<string, Intl.DateTimeFormat>()
function format(date: number, name: string, options: Intl.DateTimeFormatOptions): string {
  // The machine may travel.
  const key = [currentUiLocale(), name, new Date(date).getTimezoneOffset()].join()
  const known = formats.get(key) ?? new Intl.DateTimeFormat(currentUiLocale(), options)
  formats.set(key, known)
  return known.format(date)
}

const clockOf = (date: number): string =>
  format(date, 'clock', { hour: 'numeric', minute: '2-digit' })

export function formatClock(time: unknown): string {
  const date = parseTime(time)
  return date === null ? '' : clockOf(date)
}

export function formatTurnTime(time: unknown): string {
  const date = parseTime(time)
  if (date === null) return ''
  return sharedTranslator('chat')('chatView.turn.metaDateTime', {
    month: format(date, 'month', { month: 'short' }),
    day: new Date(date).getDate(),
    time: clockOf(date),
  })
}
