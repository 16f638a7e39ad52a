/** Makes the rows that the chat shows of the messages that the server stored. */
import { sharedTranslator } from '../../../lib/i18n'
import { replayHistoryTurns } from './turn-replay'
import { purgeLegacyTurnCache, readTurnCache } from './turn-cache'
import type { DisplayMessage, StepStatus, TurnStep } from './types'

type Messages = readonly DisplayMessage[]

/** Whether a row tells why there is no answer, or no more of one. */
export const isFailure = (message: DisplayMessage | undefined): boolean =>
  message?.role === 'error' || message?.role === 'provider_required'

export interface HistoryOptions {
  /** This window streams the turn itself and holds its own live row. */
  readonly isLive?: boolean
  readonly isServerInFlight?: boolean
  /** Leaves out the steps that this window remembers. */
  readonly skipLocalSidecar?: boolean
}

export function normalizeHistory(
  conversationId: string | null,
  messages: Messages,
  { isLive = false, isServerInFlight = false, skipLocalSidecar = false }: HistoryOptions = {},
): Messages {
  const replayed = replayHistoryTurns(messages)
  const complete = skipLocalSidecar ? replayed : withCachedSteps(conversationId, replayed)
  return markStreamingRow(complete, isLive, isServerInFlight)
}

function withCachedSteps(conversationId: string | null, messages: Messages): Messages {
  if (!conversationId || !Array.isArray(messages)) return messages
  purgeLegacyTurnCache(conversationId)
  const cache = readTurnCache(conversationId)
  if (!cache) return messages
  return messages.map((message: DisplayMessage) => {
    const { id, role, _turnComplete, steps, startedAt } = message
    if (role !== 'assistant' || !id || _turnComplete || steps?.length) return message
    const turn = Object.hasOwn(cache, id) ? cache[id] : undefined
    if (!Array.isArray(turn?.steps) || turn.steps.length === 0) return message
    return { ...message, steps: turn.steps, startedAt: startedAt ?? turn.startedAt ?? null }
  })
}

// --- Live rows and rows that hold a place ---------------------------------------------------

export const withoutStreamingRows = (messages: Messages): Messages =>
  messages.filter(({ role }) => role !== '_streaming')

export const withoutPlaceholderRows = (messages: Messages): Messages =>
  messages.filter(({ role, placeholder }) => role !== 'activity' || !placeholder)

/** Shows that a turn begins, until its first event comes. */
export function appendThinkingRow(
  messages: Messages,
  label: string = sharedTranslator('projects')('messages.conversationHistory.thinking'),
): Messages {
  return [
    ...withoutPlaceholderRows(withoutStreamingRows(messages)),
    {
      role: 'activity',
      content: label,
      kind: 'placeholder',
      phase: 'reasoning',
      state: 'running',
      placeholder: true,
      _label: label,
    },
    {
      role: '_streaming',
      content: '',
      steps: [],
      startedAt: Date.now(),
      streamStatus: 'thinking',
      _placeholderLabel: label,
    },
  ]
}

export const settleActivityRows = (messages: Messages): Messages =>
  messages.map((message) =>
    message.role === 'activity' && message.state === 'running'
      ? { ...message, state: 'done' }
      : message,
  )

/** Fits the rows to whether a turn runs: here, on the server, or not at all. */
export function markStreamingRow(
  messages: Messages,
  isLive: boolean,
  isServerInFlight: boolean,
): Messages {
  if (!Array.isArray(messages) || isLive) return messages
  if (!isServerInFlight) return messages.filter(isSettledRow).map(settleTurn)
  const lastPrompt = messages.findLastIndex(({ role }: DisplayMessage) => role === 'user')
  const hasAnswer = messages
    .slice(lastPrompt + 1)
    .some(({ role }: DisplayMessage) => role === 'assistant' || role === '_streaming')
  return hasAnswer
    ? messages
    : appendThinkingRow(
        messages,
        sharedTranslator('projects')('messages.conversationHistory.runningTask'),
      )
}

const isSettledRow = ({ role }: DisplayMessage): boolean =>
  role !== '_streaming' && role !== 'activity'

/** Stored steps come from several versions of the server, with words of their own. */
const RUNNING = ['pending', 'thinking', 'streaming', 'in_progress', 'running']
const COMPLETED: StepStatus = 'completed'

const isRunning = ({ status }: TurnStep): boolean => RUNNING.includes(status)

/** Nothing of a turn that is over can still run. The very same message when nothing did. */
export function settleTurn(message: DisplayMessage): DisplayMessage {
  const { role, steps, streamStatus } = message
  if (role !== 'assistant' || !steps) return message
  const isSettled = !streamStatus || streamStatus === 'done'
  if (isSettled && !steps.some(isRunning)) return message
  const endedAt = latestTimeOf(message)
  return {
    ...message,
    steps: steps.map((step) =>
      isRunning(step)
        ? { ...step, status: COMPLETED, completedAt: step.completedAt ?? endedAt }
        : step,
    ),
    ...(!isSettled && { streamStatus: 'done' }),
  }
}

const isTime = (value: unknown): value is number => Number.isFinite(value)

function latestTimeOf({ endedAt, steps = [] }: DisplayMessage): number | null {
  if (isTime(endedAt)) return endedAt
  const times = steps.flatMap((step) => [
    step.startedAt,
    step.completedAt,
    step.executionStartedAt,
    step.executionCompletedAt,
  ])
  return times.filter(isTime).reduce<number | null>((a, b) => Math.max(a ?? b, b), null)
}

// --- What the server adds for the agent alone -----------------------------------------------

export const NOTION_CONTEXT_MARKER =
  '[Notion pages added for this message — Vekko-only context, do not echo back]'

/** Removes from what people wrote the pages that the server added for the agent. */
export function stripContextFromHistory(messages: Messages): Messages {
  if (!Array.isArray(messages)) return messages
  return messages.map((message: DisplayMessage) => {
    const { role, content } = message
    const at =
      role === 'user' && typeof content === 'string'
        ? content.indexOf(`\n\n${NOTION_CONTEXT_MARKER}`)
        : -1
    return at === -1 ? message : { ...message, content: content?.slice(0, at) }
  })
}

/** Removes the marker from a title, where it may have been cut short. Other values pass. */
export function stripContextMarker<Value>(text: Value): Value | string {
  if (typeof text !== 'string') return text
  for (const { 0: gap, index } of text.matchAll(/(?<!\s)\s+(?=\[)/g)) {
    const rest = text.slice(index + gap.length)
    if (rest.startsWith(NOTION_CONTEXT_MARKER) || NOTION_CONTEXT_MARKER.startsWith(rest)) {
      return text.slice(0, index)
    }
  }
  return text
}

/** Rows that only stand for a turn until there is more of it to show. */
export const isPlaceholder = ({ role, placeholder }: DisplayMessage): boolean =>
  role === '_streaming' || (role === 'activity' && placeholder === true)
