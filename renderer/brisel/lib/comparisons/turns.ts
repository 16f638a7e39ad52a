/** What the turns of two sides tell of the comparison. */
import { sharedTranslator } from '../../../lib/i18n'
import { canShowActions } from '../turn/agent-errors'
import { isFailure } from '../turn/history'
import { messageTime } from '../turn/message-rules'
import { parseTime } from '../turn/parse-time'
import type { DisplayMessage } from '../turn/types'
import { budgetScopeKind } from '../usage/usage-texts'
import { SIDE_LABELS, type BySide } from './comparison'

type Messages = readonly DisplayMessage[]

/** One question and what became of it. */
export interface TurnSummary {
  readonly text: string
  readonly userAt: string | number | null
  readonly reply: 'none' | 'running' | 'done' | 'failed'
  readonly replyAt: string | number | null
  readonly failureCode: string | null
  readonly budgetScope: string | null
  /** There is an answer, and more of it was to come. */
  readonly isCutOff: boolean
}
export type TurnsBySide = BySide<readonly TurnSummary[]>

function answered(turn: TurnSummary, message: DisplayMessage): TurnSummary {
  const replyAt = messageTime(message) ?? turn.replyAt
  if (message.role === '_streaming') return { ...turn, reply: 'running' }
  if (message.role === 'assistant') {
    return { ...turn, reply: 'done', replyAt, isCutOff: Boolean(message.incompleteReason) }
  }
  if (!isFailure(message)) return turn
  const { code = null, budgetScope = null } = message
  return { ...turn, reply: 'failed', replyAt, failureCode: code, budgetScope }
}

export function summarizeComparisonTurns(messages: Messages): readonly TurnSummary[] {
  const turns: TurnSummary[] = []
  for (const message of messages) {
    const last = turns.pop()
    if (message.role === 'user') {
      if (last) turns.push(last)
      turns.push({
        text: message.content ?? '',
        userAt: messageTime(message),
        reply: 'none',
        replyAt: null,
        failureCode: null,
        budgetScope: null,
        isCutOff: false,
      })
    } else if (last) turns.push(answered(last, message))
  }
  return turns
}

/** From where on the sides were not asked the same. Null while they are. */
export function divergedTurn({ a, b }: TurnsBySide): number | null {
  const common = Math.min(a.length, b.length)
  for (let at = 0; at < common; at += 1) if (a[at]?.text !== b[at]?.text) return at
  return a.length === b.length ? null : common
}

const CREDIT_STOP_CODES: ReadonlySet<string | null> = new Set([
  'token_limit',
  'included_allowance_exhausted',
  'budget_exceeded',
  'window_allowance_exhausted',
  'model_not_in_tier',
])

export const isCreditStop = (turn: TurnSummary | undefined): boolean =>
  turn?.reply === 'failed' && CREDIT_STOP_CODES.has(turn.failureCode)

const isSettled = (turn: TurnSummary | undefined): boolean =>
  turn?.reply === 'done' || turn?.reply === 'failed'

/** The last turn that both were asked and have answered. */
function lastSettledTurn(turns: TurnsBySide): number | null {
  const end = divergedTurn(turns) ?? Math.min(turns.a.length, turns.b.length)
  for (let at = end - 1; at >= 0; at -= 1) {
    if (SIDE_LABELS.every((side) => isSettled(turns[side][at]))) return at
  }
  return null
}

/** The turn that the person can judge now. */
export function verdictTurn(turns: TurnsBySide): number | null {
  const at = lastSettledTurn(turns)
  return at === null || SIDE_LABELS.some((side) => isCreditStop(turns[side][at])) ? null : at
}

/** Why the last turn can't be judged, where money ended it. */
export function unjudgeableReason(turns: TurnsBySide, names: BySide<string>): string | null {
  const at = lastSettledTurn(turns)
  if (at === null || !canShowActions()) return null
  const stopped = SIDE_LABELS.filter((side) => isCreditStop(turns[side][at]))
  const [first] = stopped
  if (!first) return null
  const isBudget = stopped.every((side) => turns[side][at]?.failureCode === 'budget_exceeded')
  const scopes = new Set(stopped.map((side) => budgetScopeKind(turns[side][at]?.budgetScope)))
  const [scope = 'other'] = scopes.size === 1 ? scopes : []
  const t = sharedTranslator('projects')
  const name = names[first]
  if (stopped.length === 2) {
    return isBudget
      ? t('messages.compare.unjudgeable.bothBudget', { scope })
      : t('messages.compare.unjudgeable.both')
  }
  return isBudget
    ? t('messages.compare.unjudgeable.oneBudget', { scope, name })
    : t('messages.compare.unjudgeable.one', { name })
}

// --- How a side stands ----------------------------------------------------------------------

export type StatusTone = 'working' | 'done' | 'failed' | 'muted'

interface SideStanding {
  readonly busy: boolean
  readonly continued: boolean
}

export function comparisonSideStatus(
  turns: readonly TurnSummary[],
  { busy, continued }: SideStanding,
): { readonly tone: StatusTone; readonly label: string } {
  const t = sharedTranslator('projects')
  const last = turns.at(-1)
  if (continued) return { tone: 'muted', label: t('messages.compare.status.continued') }
  if (busy || last?.reply === 'running') {
    return { tone: 'working', label: t('messages.compare.status.working') }
  }
  if (!last) return { tone: 'muted', label: t('messages.compare.status.waiting') }
  if (last.reply === 'done' && !last.isCutOff) {
    return { tone: 'done', label: t('messages.compare.status.done') }
  }
  if (last.reply !== 'failed') return { tone: 'muted', label: t('messages.compare.status.stopped') }
  return { tone: 'failed', label: t(`messages.compare.status.${failureOf(last)}`) }
}

function failureOf(turn: TurnSummary) {
  if (isCreditStop(turn)) {
    if (!canShowActions()) return 'stopped'
    return turn.failureCode === 'budget_exceeded' ? 'budgetReached' : 'outOfCredits'
  }
  return turn.failureCode === 'rate_limited' ? 'rateLimited' : 'failed'
}

// --- What a side shows ----------------------------------------------------------------------

/** A side that went on as a task shows only the turns that were compared. */
export function visibleSideMessages(messages: Messages, continuedTurnCount?: number): Messages {
  if (continuedTurnCount === undefined) return messages
  let turns = 0
  const end = messages.findIndex(({ role }) => role === 'user' && (turns += 1) > continuedTurnCount)
  return end === -1 ? messages : messages.slice(0, end)
}

export const firstPromptText = (messages: Messages): string =>
  messages.find(({ role }) => role === 'user')?.content ?? ''

/** The first question is the title of the page. */
export function withoutFirstPrompt(messages: Messages): Messages {
  const at = messages.findIndex(({ role }) => role === 'user')
  return at === -1 ? messages : messages.toSpliced(at, 1)
}

// --- Times ----------------------------------------------------------------------------------

export function turnDuration({ userAt, replyAt }: TurnSummary): number | null {
  const [from, to] = [parseTime(userAt), parseTime(replyAt)]
  return from === null || to === null || to < from ? null : to - from
}

/** All turns whose time is known. */
export function sumTurnDurations(turns: readonly TurnSummary[]) {
  const known = turns.map(turnDuration).filter((time) => time !== null)
  return { total: known.reduce((sum, time) => sum + time, 0), counted: known.length }
}

const twoDigits = (value: number): string => String(value).padStart(2, '0')

export function formatDuration(ms: number | null | undefined): string {
  if (typeof ms !== 'number' || !Number.isFinite(ms) || ms < 0) return '—'
  const seconds = Math.round(ms / 1000)
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return `${seconds}s`
  if (minutes < 60) return `${minutes}m ${twoDigits(seconds % 60)}s`
  return `${Math.floor(minutes / 60)}h ${twoDigits(minutes % 60)}m`
}

const STALLED_AFTER_MS = 120_000

/** For how long a side has been silent, once that is long. */
export function stalledFor(lastEventAt: number | null, now: number): number | null {
  const silence = lastEventAt === null ? 0 : now - lastEventAt
  return silence >= STALLED_AFTER_MS ? silence : null
}
