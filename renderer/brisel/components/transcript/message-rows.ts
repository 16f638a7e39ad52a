/** Which rows the transcript shows, as plain data: a row that did not change is not drawn again. */
import { isTemporaryId } from '../../../lib/temporary-id'
import { isFailure } from '../../lib/turn/history'
import { quickEditCards, type QuickEditGroup } from '../../lib/turn/quick-edits'
import type { ConnectorPrompt, DisplayMessage, TaskUsageNotice } from '../../lib/turn/types'
import {
  exchangeId,
  isSupersededAnswer,
  isUnansweredPrompt,
  lastTurnIndex,
  messageTime,
  placeUsageNotices,
  rowKeys,
} from '../../lib/turn/message-rules'
import { lateQuestion } from './turns/TranscriptSegmenter'

type Messages = readonly DisplayMessage[]

interface RowOf<Kind extends string> {
  readonly kind: Kind
  /** Names it for good, but for rows that get an id. */
  readonly key: string
  readonly deleting: boolean
}
export interface UserRow extends RowOf<'user'> {
  readonly message: DisplayMessage
  readonly isLast: boolean
  /** Nothing answered it, so that it can go alone. */
  readonly canDelete: boolean
}
export interface AnswerRow extends RowOf<'answer'> {
  readonly message: DisplayMessage
  readonly isLast: boolean
  readonly canDelete: boolean
  /** A question that timed out can still be answered with a message. */
  readonly reopenable: boolean
  /** What the person wrote next. */
  readonly reply: string | null
  /** What went wrong stands right below, and ends the turn. */
  readonly isCutOff: boolean
}
export interface FailureRow extends RowOf<'failure'> {
  readonly message: DisplayMessage
  /** What the agent had written until then. */
  readonly cutOff: DisplayMessage | null
  /** The message that can be sent again. */
  readonly retryFrom: DisplayMessage | null
  readonly canRetryNow: boolean
  readonly time: string | number | null
  /** The conversation ends with it. */
  readonly isLast: boolean
}
export interface QuickEditsRow extends RowOf<'quick-edits'> {
  readonly group: QuickEditGroup
}
export interface ConnectorRow extends RowOf<'connector'> {
  readonly title?: string
  readonly prompt: ConnectorPrompt
}
export interface NoticeRow extends RowOf<'notice'> {
  readonly notice: TaskUsageNotice
}
export type TranscriptRow =
  | UserRow
  | AnswerRow
  | FailureRow
  | QuickEditsRow
  | ConnectorRow
  | NoticeRow

export interface RowFacts {
  /** Without the live row. */
  readonly messages: Messages
  readonly notices?: readonly TaskUsageNotice[]
  /** A turn streams in this window. */
  readonly isStreaming: boolean
  /** A turn runs, here or on the server alone. */
  readonly isInFlight: boolean
  readonly deletingId: string | null
  readonly taskId: string
}

/** The row of the turn that runs. */
export const liveRow = (message: DisplayMessage): AnswerRow => ({
  kind: 'answer',
  key: `streaming:${message.id ?? 'live'}`,
  message,
  deleting: false,
  isLast: false,
  canDelete: false,
  reopenable: false,
  reply: null,
  isCutOff: false,
})

const noticeRow = (notice: TaskUsageNotice): NoticeRow => ({
  kind: 'notice',
  key: ['usage', notice.createdAt, notice.kind, notice.fractionLeft, notice.window].join('-'),
  deleting: false,
  notice,
})

/** An agent that only waited when its server went was not cut off: the person can still answer it. */
function withoutNeedlessFailure({ messages, isStreaming, isInFlight }: RowFacts): Messages {
  const [asked, failure] = messages.slice(-2)
  const isWaiting = failure?.code === 'turn_lost' && lateQuestion(asked?.steps ?? []) !== undefined
  return isWaiting && !isStreaming && !isInFlight ? messages.slice(0, -1) : messages
}

/** Rows of the transcript, and the notices that come after the live turn. */
export function buildMessageRows(facts: RowFacts): {
  readonly rows: readonly TranscriptRow[]
  readonly after: readonly NoticeRow[]
} {
  const { deletingId, isStreaming } = facts
  const messages = withoutNeedlessFailure(facts)
  const keys = rowKeys(messages)
  const edits = quickEditCards(messages)
  const slots = placeUsageNotices(messages, facts.notices)
  const lastIndex = isStreaming ? -1 : lastTurnIndex(messages)
  const isDeleting = (index: number): boolean =>
    deletingId !== null && exchangeId(messages, index) === deletingId

  const rowOf = (message: DisplayMessage, index: number): TranscriptRow | null => {
    const group = edits.cards.get(index)
    const base = { key: keys[index] ?? `${index}`, deleting: isDeleting(index) }
    if (group) return { kind: 'quick-edits', ...base, group }
    if (edits.hidden.has(index) || message.role === 'activity') return null
    const { content: title, connectorPrompt: prompt } = message
    if (prompt) return { kind: 'connector', ...base, title, prompt }
    const isLast = index === lastIndex
    if (message.role === 'user') {
      const canDelete =
        deletingId === null && isUnansweredPrompt(messages, index) && canBeDeleted(message, facts)
      return { kind: 'user', ...base, message, isLast, canDelete }
    }
    if (isFailure(message)) {
      const before = messages[index - 1]
      const cutOff = before?.role === 'assistant' && !isSupersededAnswer(messages, index - 1)
      const canRetryNow = !isStreaming && !facts.isInFlight
      return {
        kind: 'failure',
        ...base,
        message,
        cutOff: cutOff ? before : null,
        retryFrom: promptBefore(messages, index),
        canRetryNow,
        // The server notes the time of what it has written, which a failure is not.
        time: messageTime(message) ?? (before ? messageTime(before) : null),
        isLast: !isStreaming && index === messages.length - 1,
      }
    }
    if (isSupersededAnswer(messages, index)) return null
    const next = messages[index + 1]
    return {
      kind: 'answer',
      ...base,
      message,
      isLast,
      canDelete: Boolean(message.id) && deletingId === null,
      reopenable: isLast && !facts.isInFlight,
      reply: next?.role === 'user' ? (next.content ?? null) : null,
      isCutOff: isFailure(next),
    }
  }
  const rows = messages.flatMap((message, index) => {
    const row = rowOf(message, index)
    return [...(slots[index] ?? []).map(noticeRow), ...(row ? [row] : [])]
  })
  return { rows, after: (slots[messages.length] ?? []).map(noticeRow) }
}

/** A message without an id is known to this window alone, and only gone from it. */
const canBeDeleted = ({ id, _unsent }: DisplayMessage, facts: RowFacts): boolean =>
  Boolean(id) || (!facts.isStreaming && (_unsent === true || isTemporaryId(facts.taskId)))

const promptBefore = (messages: Messages, index: number): DisplayMessage | null => {
  for (let at = index - 1; at >= 0; at -= 1) {
    const message = messages[at]
    if (message?.role === 'user' && message.content) return message
  }
  return null
}
