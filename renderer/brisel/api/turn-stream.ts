import { diagnostic } from '../../../shared/diagnostics'
import { createFrameReader } from '../../../shared/event-frames'
import { isRecord, type JsonRecord, textOf } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'
import { messageOf } from '../../lib/message-of'
import type { TurnStreamEvent } from '../lib/turn/types'

const SCOPE = 'renderer.brisel.api'

/** How long a turn may stay silent before its connection counts as lost. */
export const STREAM_IDLE_TIMEOUT_MS = 300_000
const ASK_USER_DEFAULT_TIMEOUT_S = 300

/** What a person reads where the server gives no reason. */
export type StreamWords = (end: 'stalled' | 'failed' | 'interrupted') => string
const turnWords: StreamWords = (end) => sharedTranslator('chat')(`stream.${end}`)

export interface TurnProgress {
  readonly type: 'progress'
  readonly phase: string
  readonly message: string
  readonly etaSeconds: number | null
  readonly thoughtRole: string
}

export interface TurnToolResult {
  readonly type: 'tool_result'
  readonly name: string
  readonly action: string
  readonly content: string
}

/** Why a turn failed. The chat decides by `code`; a failure told by the agent brings its own fields. */
export interface TurnFailureDetails extends JsonRecord {
  readonly code?: unknown
  readonly http_status?: number
  readonly retry_after?: unknown
  readonly retry_at?: unknown
  readonly user_message_id?: unknown
}

/**
 * What a turn reports. Each ends in one call of `onDone` or `onError`, whatever the network does;
 * after the caller's own abort nothing is called any more.
 */
export interface TurnCallbacks {
  readonly onEvent?: (event: TurnStreamEvent) => void
  readonly onChunk?: (delta: string, conversationId: string | null) => void
  readonly onProgress?: (progress: TurnProgress, conversationId: string | null) => void
  readonly onToolResult?: (result: TurnToolResult, conversationId: string | null) => void
  /** Without an event there was no turn to follow. */
  readonly onDone?: (conversationId: string | null, event?: TurnStreamEvent) => void
  readonly onError?: (message: string, details: TurnFailureDetails) => void
}

/** What the caller of a turn holds: aborting it ends the stream without a word. */
export class StreamController extends AbortController {
  responseId: string | null = null
  readonly #onEvent: TurnCallbacks['onEvent']

  constructor(onEvent: TurnCallbacks['onEvent']) {
    super()
    this.#onEvent = onEvent
  }

  /** Hands on an event of this page's own making as if it had been received. */
  injectEvent(event: TurnStreamEvent): void {
    if (!this.signal.aborted) this.#onEvent?.(event)
  }
}

type TurnEnd =
  | { readonly kind: 'done'; readonly event?: TurnStreamEvent }
  | { readonly kind: 'failed'; readonly message: string; readonly details: TurnFailureDetails }

export const failed = (message: string, details: TurnFailureDetails): TurnEnd => ({
  kind: 'failed',
  message,
  details,
})

export interface TurnSource {
  readonly open: (signal: AbortSignal) => Promise<Response>
  /** What a refused request means for the turn. */
  readonly refused: (response: Response) => Promise<TurnEnd>
  /** The code of a failure on the way. */
  readonly errorCode: string
  readonly conversationId: string | null
  readonly idleTimeoutMs?: number
  readonly words?: StreamWords
  /** The events with which it is done. Others end it only together with the stream. */
  readonly doneWith?: readonly string[]
  /** A server that does not name a new task means it by its first response. */
  readonly isNewTask?: boolean
}

/** What the stream has told so far. */
interface TurnIds {
  conversationId: string | null
  userMessageId?: unknown
}

/** Starts to follow a turn, and gives its controller back before anything is sent. */
export function openTurnStream(source: TurnSource, callbacks: TurnCallbacks): StreamController {
  const controller = new StreamController(callbacks.onEvent)
  const { idleTimeoutMs = STREAM_IDLE_TIMEOUT_MS, errorCode, words = turnWords } = source
  const { doneWith = ['response.completed', 'response.cancelled'], isNewTask = false } = source
  const ids: TurnIds = { conversationId: source.conversationId }
  const silence = watchSilence(idleTimeoutMs, () => controller.abort())

  const take = (event: TurnStreamEvent): TurnEnd | null => {
    if (event.type === 'response.created') noteIds(event, ids, controller, isNewTask)
    silence.heard(idleTimeoutMs + answerTimeOf(event))
    callbacks.onEvent?.(event)
    if (event.type === 'response.failed') {
      const told = textOf(event['error']) || textOf(event['message'])
      return failed(told || words('failed'), event)
    }
    report(event, callbacks, ids)
    return doneWith.includes(event.type ?? '') ? { kind: 'done', event } : null
  }
  const finish = (end: TurnEnd): void => {
    const stalled = silence.stop()
    if (controller.signal.aborted && !stalled) return
    const told = stalled ? failed(words('stalled'), { code: 'stalled' }) : end
    if (told.kind === 'done') callbacks.onDone?.(ids.conversationId, told.event)
    else {
      const known = ids.userMessageId === undefined ? {} : { user_message_id: ids.userMessageId }
      callbacks.onError?.(told.message, { ...told.details, ...known })
    }
  }

  readTurn(source, controller.signal, take)
    .then((end) => end ?? failed(words('interrupted'), { code: 'interrupted' }))
    .catch((error: unknown) => failed(messageOf(error), { code: errorCode }))
    .then(finish)
    // The one end has been told: what its callback throws must not become a second one.
    .catch((error: unknown) => diagnostic(SCOPE, 'ERROR', 'turn_end_callback_failed', error))
  return controller
}

/** Null when the stream ended before the turn. */
async function readTurn(
  source: TurnSource,
  signal: AbortSignal,
  take: (event: TurnStreamEvent) => TurnEnd | null,
): Promise<TurnEnd | null> {
  const response = await source.open(signal)
  if (!response.ok) return source.refused(response)
  const body = response.body?.getReader()
  const decoder = new TextDecoder()
  const readFrames = createFrameReader()
  try {
    for (let piece = await body?.read(); piece?.value; piece = await body?.read()) {
      for (const event of readFrames(decoder.decode(piece.value, { stream: true }))) {
        const end = take(event)
        if (end) return end
        // One piece can hold many events, and the caller may leave in the middle of them.
        signal.throwIfAborted()
      }
    }
    return null
  } finally {
    body?.cancel().catch(() => undefined)
  }
}

const idOf = (value: unknown): string | null => textOf(value) || null

function noteIds(
  event: TurnStreamEvent,
  ids: TurnIds,
  controller: StreamController,
  isNewTask: boolean,
): void {
  const response = event['response']
  const responseId = isRecord(response) ? idOf(response['id']) : null
  if (responseId) controller.responseId = responseId
  const standIn = isNewTask ? responseId : null
  ids.conversationId = idOf(event['conversation_id']) ?? ids.conversationId ?? standIn
  ids.userMessageId = event['user_message_id'] ?? ids.userMessageId
}

/** While the agent waits for an answer, silence is the person's. */
function answerTimeOf(event: TurnStreamEvent): number {
  if (event.type !== 'response.ask_user') return 0
  const seconds = Number(event['timeout_s'])
  return (seconds > 0 ? seconds : ASK_USER_DEFAULT_TIMEOUT_S) * 1000
}

/** Calls what belongs to an event's type. All others are the event callback's alone. */
function report(
  event: TurnStreamEvent,
  callbacks: TurnCallbacks,
  { conversationId }: TurnIds,
): void {
  if (event.type === 'response.output_text.delta') {
    callbacks.onChunk?.(textOf(event['delta']), conversationId)
  } else if (event.type === 'response.in_progress') {
    if (event['thought_role'] === 'thought.scratchpad.result') {
      callbacks.onToolResult?.(toolResultOf(event), conversationId)
    } else callbacks.onProgress?.(progressOf(event), conversationId)
  }
}

const toolResultOf = (event: TurnStreamEvent): TurnToolResult => ({
  type: 'tool_result',
  name: textOf(event['tool_name']),
  action: textOf(event['tool_action']),
  content: textOf(event['content']),
})

function progressOf(event: TurnStreamEvent): TurnProgress {
  const thoughtRole = textOf(event['thought_role'])
  const eta = event['eta_seconds']
  return {
    type: 'progress',
    phase: textOf(event['phase']) || thoughtRole.replace(/^thought\./, '') || 'progress',
    message: textOf(event['message']) || textOf(event['content']),
    etaSeconds: typeof eta === 'number' ? eta : null,
    thoughtRole,
  }
}

interface Silence {
  /** Something came: the next may take this long. */
  readonly heard: (allowedMs: number) => void
  /** Whether it lasted too long. */
  readonly stop: () => boolean
}

/** A timer for longer ends at once. A question may wait for a month. */
const LONGEST_TIMER_MS = 2 ** 31 - 1
/** A timer so late has slept with the machine, and what came meanwhile is read only after it. */
const ASLEEP_MS = 10_000

/** A turn can bring thousands of events a second, so they move a deadline and not a timer. */
function watchSilence(allowedMs: number, onTooLong: () => void): Silence {
  let tooLong = false
  let deadline = performance.now() + allowedMs
  let looksAt = deadline
  let timer = setTimeout(look, allowedMs)

  function look(): void {
    const now = performance.now()
    if (now - looksAt > ASLEEP_MS) deadline = Math.max(deadline, now + ASLEEP_MS)
    const left = deadline - now
    if (left > 0) return lookIn(left)
    tooLong = true
    onTooLong()
  }
  function lookIn(ms: number): void {
    const wait = Math.min(ms, LONGEST_TIMER_MS)
    looksAt = performance.now() + wait
    timer = setTimeout(look, wait)
  }
  return {
    heard(nextMs) {
      deadline = performance.now() + nextMs
      if (deadline >= looksAt) return
      clearTimeout(timer)
      lookIn(nextMs)
    },
    stop() {
      clearTimeout(timer)
      return tooLong
    },
  }
}
