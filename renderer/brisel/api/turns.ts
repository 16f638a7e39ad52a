/*
 * Starts, resumes and steers the agent's turns over HTTP. The two that open a stream describe it
 * as a `TurnSource`, with how to send the request and what a refusal means, and hand it to
 * `openTurnStream`, which returns a controller at once and reports through callbacks. The others
 * are single requests about a running turn. They answer without asking the server when an id is
 * missing, and turn failures into a status word or null, so callers must look at the outcome; only
 * a strict status query throws. Nothing is remembered between calls.
 */
import { asList, isRecord, type JsonRecord } from '../../../shared/json'
import { isTemporaryId } from '../../lib/temporary-id'
import { isDocsEnabled } from '../lib/feature-flags'
import { MODEL_ROUTER_ID } from '../lib/models/model-names'
import {
  ApiError,
  BASE,
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  authFetch,
  isAbort,
  refusalStatus,
  sending,
  toApiError,
} from './core'
import {
  failed,
  openTurnStream,
  type StreamController,
  type TurnCallbacks,
  type TurnSource,
} from './turn-stream'

export { StreamController } from './turn-stream'
export type { TurnCallbacks, TurnFailureDetails } from './turn-stream'

const ADDON_TIMEOUT_MS = 10_000

/**
 * Picks that have not been through `sendablePicks` lack the `sendsPicks` mark and so do not fit
 * this type.
 */
export interface SendablePicks {
  readonly sendsPicks: true
  readonly model: string | null
  readonly reasoningEffort: string | null
}

/**
 * An empty string counts as no pick, like null: `('', 'high')` gives a null model and the effort
 * `high`.
 */
export const sendablePicks = (
  model?: string | null,
  reasoningEffort?: string | null,
): SendablePicks => ({
  sendsPicks: true,
  // "Let the server choose" is no model.
  model: model && model !== MODEL_ROUTER_ID ? model : null,
  reasoningEffort: reasoningEffort || null,
})

export interface TurnOptions extends TurnCallbacks {
  /** Names the message. One that is sent twice under it is one. */
  readonly localKey?: string
  readonly conversationId?: string | null
  readonly projectName?: string | null
  readonly projectId?: string | null
  readonly model?: string | null
  readonly harness?: string
  readonly reasoningEffort?: string | null
  /** Choices of an earlier turn that the server should forget. */
  readonly resetPicks?: readonly string[]
  readonly attachmentIds?: readonly string[]
  readonly disabledConnections?: readonly { readonly engine: string; readonly name: string }[]
  /**
   * Only true is sent, as `browser: 'off'`. False is the same as leaving it out.
   */
  readonly browserOff?: boolean
  /**
   * Like `docContext`, it reaches the server only while docs are enabled.
   */
  readonly output?: unknown
  readonly docContext?: unknown
  readonly idleTimeoutMs?: number
}

function turnBody(input: string, options: TurnOptions): object {
  const { model, reasoningEffort } = sendablePicks(options.model, options.reasoningEffort)
  const { resetPicks = [], attachmentIds = [], projectId } = options
  const documents = isDocsEnabled()
    ? { docs: true, doc_context: options.docContext, output: options.output }
    : {}
  // `model`, `conversation` and `project` go out as null when empty, and `attachment_ids` as an
  // empty list. The spread fields are left out altogether when unset, because spreading a falsy
  // value adds nothing. An undefined `disabled_connections` disappears when the body becomes JSON.
  return {
    input,
    model,
    harness: options.harness || 'vekko',
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    ...(resetPicks.length > 0 && { reset_picks: resetPicks }),
    stream: true,
    conversation: options.conversationId || null,
    project: options.projectName || null,
    ...(projectId && { project_id: projectId }),
    attachment_ids: attachmentIds,
    ...(options.localKey && { local_key: options.localKey }),
    disabled_connections: options.disabledConnections,
    ...(options.browserOff && { browser: 'off' }),
    ...documents,
  }
}

/** Starts a turn in a new task. */
export function streamNewSession(input: string, options: TurnOptions = {}): StreamController {
  const source: TurnSource = {
    open: (signal) =>
      authFetch(`${BASE}/responses`, {
        ...sending('POST', turnBody(input, options)),
        headers: { 'Content-Type': 'application/json', Accept: 'text/event-stream' },
        signal,
      }),
    async refused(response) {
      const error = await toApiError(response, `Response stream failed (${response.status})`)
      // The server's own code wins over `stream_error`. A 429 with code `busy` and `Retry-After:
      // 120` is reported with `http_status` 429 and `retry_after` 120.
      return failed(error.message, {
        code: error.code ?? 'stream_error',
        http_status: error.status,
        retry_after: error.retry_after,
        retry_at: error.retry_at,
      })
    },
    errorCode: 'stream_error',
    conversationId: options.conversationId ?? null,
    isNewTask: true,
    idleTimeoutMs: options.idleTimeoutMs,
  }
  return openTurnStream(source, options)
}

/** Starts a turn in a task that may not have reached the server yet. */
export function streamMessage(
  conversationId: string | null,
  input: string,
  options: TurnOptions = {},
): StreamController {
  // An id made up by the page means nothing to the server. With `tmp-1` the request carries a null
  // conversation, and the callbacks get the id that the stream names.
  const known = conversationId && !isTemporaryId(conversationId) ? conversationId : null
  return streamNewSession(input, { ...options, conversationId: known })
}

export interface TailOptions extends TurnCallbacks {
  readonly fromSeq?: number
  readonly model?: string
  readonly idleTimeoutMs?: number
}

/** Follows a turn that runs already, from an event on. Without one, that is the end. */
export function tailInFlight(conversationId: string, options: TailOptions = {}): StreamController {
  const { fromSeq = 0, model = 'vekko', idleTimeoutMs } = options
  // Task `c 1` from event 7 gives `conversation_id=c%201&from_seq=7&model=vekko`. Both texts are
  // encoded so that a `&` in them cannot start a new parameter.
  const query = `conversation_id=${encodeURIComponent(conversationId)}&from_seq=${fromSeq}&model=${encodeURIComponent(model)}`
  const errorCode = 'reconnect_error'
  const source: TurnSource = {
    open: (signal) =>
      authFetch(`${BASE}/responses/tail?${query}`, {
        headers: { Accept: 'text/event-stream' },
        signal,
      }),
    async refused(response) {
      // No such turn is running any more, which is a normal end: `onDone` gets the conversation id
      // but no event.
      if (response.status === 404) return { kind: 'done' }
      const error = await toApiError(response, `Tail stream failed (${response.status})`)
      // Any other refusal carries this one code, whatever code the server gave, so the chat can
      // tell a failed reconnect from a failed turn.
      return failed(error.message, { code: errorCode })
    },
    errorCode,
    conversationId,
    idleTimeoutMs,
  }
  return openTurnStream(source, options)
}

export interface InFlightStatus {
  readonly in_flight: boolean
  readonly has_buffer: boolean
  readonly latest_seq: number
}

/**
 * One object shared by all callers, so it must stay unchanged.
 */
const NOT_IN_FLIGHT: InFlightStatus = { in_flight: false, has_buffer: false, latest_seq: 0 }

/** @param options `strict` tells a failure apart from a turn that does not run */
export async function fetchInFlightStatus(
  conversationId: string | null,
  { strict = false, timeoutMs }: { readonly strict?: boolean; readonly timeoutMs?: number } = {},
): Promise<InFlightStatus> {
  if (!conversationId) return NOT_IN_FLIGHT
  try {
    const query = encodeURIComponent(conversationId)
    const answer = await apiRecord(`/responses/in-flight?conversation_id=${query}`, { timeoutMs })
    // Missing fields read as false and 0. A `latest_seq` that is no number becomes NaN and then 0.
    return {
      in_flight: Boolean(answer['in_flight']),
      has_buffer: Boolean(answer['has_buffer']),
      latest_seq: Number(answer['latest_seq']) || 0,
    }
  } catch (error) {
    // Without `strict`, a network failure looks just like a turn that is not running.
    if (strict) throw error
    return NOT_IN_FLIGHT
  }
}

export interface InFlightTurn extends JsonRecord {
  readonly conversation_id: string
}

/** The running turns of tasks. Null when it cannot be told, which is not the same as none. */
export async function fetchInFlightList(): Promise<readonly InFlightTurn[] | null> {
  try {
    const { in_flight: running } = await apiRecord('/responses/in-flight-list', {
      timeoutMs: SHORT_REQUEST_TIMEOUT_MS,
    })
    // Entries that do not fit are dropped one by one and do not spoil the rest of the list.
    return asList(running).filter(isInFlightTurn)
  } catch {
    return null
  }
}

/**
 * Only an `of_comparison` of exactly true excludes an entry; a missing one lets it through.
 */
const isInFlightTurn = (entry: unknown): entry is InFlightTurn =>
  isRecord(entry) && typeof entry['conversation_id'] === 'string' && entry['of_comparison'] !== true

/** What a small request about a running turn came to: a word for the outcome, and what it told. */
export interface TurnRequestOutcome<Status extends string> extends JsonRecord {
  /**
   * `string & {}` lets any other word of the server through while editors still suggest the known
   * ones. The field is optional because a successful answer is passed on as it came, so callers
   * need a default case.
   */
  readonly status?: Status | (string & {})
}

type Outcome<Status extends string> = Promise<TurnRequestOutcome<Status>>

export async function cancelResponse(
  conversationId: string | null,
  { reason }: { readonly reason?: string } = {},
): Outcome<'ok' | 'gone' | 'error'> {
  const about = { conversation_id: conversationId }
  // Without an id there is nothing to stop, which counts as gone and not as an error.
  if (!conversationId) return { status: 'gone', ...about }
  try {
    const answer = await apiJson('/responses/cancel', {
      ...sending('POST', { ...about, ...(reason && { reason }) }),
      timeoutMs: SHORT_REQUEST_TIMEOUT_MS,
    })
    // The answer is spread last, so a `status` of its own replaces `ok`. An answer that is no
    // record, such as a list, adds nothing and still counts as a stop.
    return { status: 'ok', ...(isRecord(answer) && answer) }
  } catch (error) {
    return { status: refusalStatus(error) === 404 ? 'gone' : 'error', ...about }
  }
}

/** Answers a question of the agent. `fields` holds the chosen `values`, a `text`, or both. */
export async function submitAnswer(
  conversationId: string | null,
  questionId: string | null,
  fields: JsonRecord,
): Outcome<'not_found' | 'already_answered' | 'rejected' | 'error'> {
  if (!conversationId || !questionId) return { status: 'not_found' }
  // `fields` is spread last and would override the two ids, so it must not bring keys of the same
  // name.
  const body = { conversation_id: conversationId, question_id: questionId, ...fields }
  try {
    return await apiRecord('/responses/answer', sending('POST', body))
  } catch (error) {
    const words: Readonly<Record<number, string>> = {
      400: 'rejected',
      404: 'not_found',
      409: 'already_answered',
    }
    // A status without a word here, such as 500, finds nothing in the table and becomes `error`.
    return { status: words[refusalStatus(error)] ?? 'error' }
  }
}

export interface AddonOptions {
  /** Sends it although the server would rather queue it. */
  readonly force?: boolean
  readonly responseId?: string | null
  /** Recognises this window's own message in the stream. */
  readonly localKey?: string | null
  readonly timeoutMs?: number
}

/** Adds a message to a turn that runs. */
export async function sendAddon(
  conversationId: string | null,
  text: string,
  options: AddonOptions = {},
): Outcome<'not_found' | 'unsupported' | 'timeout' | 'error'> {
  if (!conversationId) return { status: 'not_found' }
  const { force, responseId, localKey, timeoutMs = ADDON_TIMEOUT_MS } = options
  // Optional fields are sent only when they hold something: `force: false` is left out like a
  // missing one.
  const body = {
    conversation_id: conversationId,
    text,
    ...(force && { force }),
    ...(responseId && { response_id: responseId }),
    ...(localKey && { local_key: localKey }),
  }
  try {
    return await apiRecord('/responses/addon', { ...sending('POST', body), timeoutMs })
  } catch (error) {
    return { status: addonFailure(error) }
  }
}

function addonFailure(error: unknown): string {
  // `sendAddon` sets a time limit and passes no signal of a caller, so an abort is taken to mean
  // that the limit ran out. It is checked first because an abort need not be an `ApiError`.
  if (isAbort(error)) return 'timeout'
  if (!(error instanceof ApiError)) return 'error'
  // The path exists but does not take a POST, so this server cannot add messages.
  if (error.status === 405) return 'unsupported'
  if (error.status !== 404) return 'error'
  // An older server does not know the route, and says not found in its own way.
  const detail = error.body?.['detail']
  // The word may stand at the top, `{ status: 'not_found' }`, or one level down, `{ detail: {
  // status: 'not_found' } }`. A `detail` of plain text such as `Not Found` matches neither and
  // leads to `unsupported`.
  const told = [error.body?.['status'], isRecord(detail) && detail['status']]
  return told.includes('not_found') ? 'not_found' : 'unsupported'
}

/** Takes an added message back, if the agent has not read it yet. */
export async function withdrawAddon(
  conversationId: string | null,
  addonId: string | null,
): Outcome<'already_read' | 'not_found' | 'error'> {
  if (!conversationId || !addonId) return { status: 'not_found' }
  try {
    return await apiRecord('/responses/addon/withdraw', {
      ...sending('POST', { conversation_id: conversationId, addon_id: addonId }),
      timeoutMs: SHORT_REQUEST_TIMEOUT_MS,
    })
  } catch (error) {
    const status = refusalStatus(error)
    // 409 says that the agent was faster, which the person should learn as something other than a
    // failure. All but 409 and 404 become `error`.
    return { status: status === 409 ? 'already_read' : status === 404 ? 'not_found' : 'error' }
  }
}

/** Ends a piece of code that the agent runs. */
export async function cancelScratchpad(
  name: string | null,
): Promise<TurnRequestOutcome<'gone'> | null> {
  // Null means that nothing was asked, unlike `gone`, which follows a request that failed.
  if (!name) return null
  try {
    return await apiRecord('/scratchpad/cancel', {
      ...sending('POST', { name }),
      timeoutMs: SHORT_REQUEST_TIMEOUT_MS,
    })
  } catch {
    // The reason is not looked at: a timeout and a refusal both give `gone`, with the name so that
    // the caller knows which piece is meant.
    return { status: 'gone', name }
  }
}
