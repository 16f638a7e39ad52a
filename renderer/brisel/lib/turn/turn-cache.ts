/**
 * The steps of turns that ended in this window, for servers whose stored messages do not bring them.
 * One entry of the local storage holds those of one conversation, by the id of the answer.
 */
import { isRecord } from '../../../../shared/json'
import { readStoredJson, removeStored, writeStored } from '../../../lib/storage'
import type { TurnStep } from './types'

const KEY = 'vekko:conv-turns:'
/** Earlier versions kept artifacts here. It is only ever removed. */
const LEGACY_KEY = 'vekko:conv-artifacts:'

export interface CachedTurn {
  readonly steps: readonly TurnStep[]
  readonly startedAt: number | null
}
export type ConversationTurnCache = Readonly<Record<string, CachedTurn>>

export function readTurnCache(conversationId: string): ConversationTurnCache | null {
  const value = readStoredJson(KEY + conversationId)
  return isRecord(value) ? (value as ConversationTurnCache) : null
}

export const writeTurnCache = (conversationId: string, cache: ConversationTurnCache): void =>
  void writeStored(KEY + conversationId, JSON.stringify(cache))

export function saveTurnSteps(
  conversationId: string | null | undefined,
  messageId: string | null | undefined,
  steps: readonly TurnStep[],
  startedAt: number | null = null,
): void {
  if (!conversationId || !messageId || steps.length === 0) return
  const turn = { steps: steps.map(persisted), startedAt }
  writeTurnCache(conversationId, { ...readTurnCache(conversationId), [messageId]: turn })
}

const persisted = (step: TurnStep): TurnStep =>
  ({
    id: step.id,
    label: step.label || null,
    badge: step.badge || null,
    icon: step.icon || null,
    status: step.status || 'completed',
    startedAt: step.startedAt ?? null,
    completedAt: step.completedAt ?? null,
    reasoningStartedAt: step.reasoningStartedAt ?? null,
    executionStartedAt: step.executionStartedAt ?? null,
    executionCompletedAt: step.executionCompletedAt ?? null,
    cellStatus: step.cellStatus || null,
    executionDurationMs: step.executionDurationMs ?? null,
    data: step.data || null,
    output: typeof step.output === 'string' ? step.output : null,
    result: step.result || null,
    stderr: step.stderr || null,
    _isScratchpad: step._isScratchpad === true,
    _isToolCall: step._isToolCall === true,
    _scratchpadTabId: step._scratchpadTabId || null,
  }) as TurnStep

export function forgetCachedTurns(conversationId: string, messageIds: Iterable<string>): void {
  const gone = new Set(messageIds)
  if (gone.size > 0) keepTurns(conversationId, (id) => !gone.has(id))
}

export const removeTurnCache = (conversationId: string): void => removeStored(KEY + conversationId)

/** Removes what earlier versions left: their entries were numbered, not named by a message. */
export function purgeLegacyTurnCache(conversationId: string): void {
  removeStored(LEGACY_KEY + conversationId)
  keepTurns(conversationId, (id) => !/^\d+$/.test(id))
}

function keepTurns(conversationId: string, keeps: (messageId: string) => boolean): void {
  const turns = Object.entries(readTurnCache(conversationId) ?? {})
  const kept = turns.filter(([id]) => keeps(id))
  if (kept.length < turns.length) writeTurnCache(conversationId, Object.fromEntries(kept))
}
