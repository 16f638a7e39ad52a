/** One side of a comparison while its page is open: a conversation that no list of tasks knows. */
import { textOf } from '../../../../../shared/json'
import {
  deleteComposerDraft,
  draftIdOf,
  getComposerDraft,
  setComposerDraft,
} from '../../../../lib/drafts/composer-drafts'
import { createFrameScheduler } from '../../../../lib/page/frame-scheduler'
import { sharedTranslator } from '../../../../lib/i18n'
import { createStore, type Store } from '../../../../lib/store'
import { fetchSessionResult, type SessionResult } from '../../../api/conversations'
import { SHORT_REQUEST_TIMEOUT_MS } from '../../../api/core'
import {
  cancelResponse,
  fetchInFlightStatus,
  streamMessage,
  tailInFlight,
  type StreamController,
  type TurnCallbacks,
} from '../../../api/turns'
import type { ComparedSide } from '../../../lib/comparisons/comparison'
import { keysIn, withOwnKeys } from '../../../lib/turn/arrival'
import { withStoredIds } from '../../../lib/turn/task-merge'
import { applyTurnEvent, createTurnActivity } from '../../../lib/turn/turn-activity'
import type { DisplayMessage, TaskRecord, TurnActivity } from '../../../lib/turn/types'
import { pageOf } from '../../../state/data/history'
import { noteCheckEvent } from '../../../state/data/page-checks'
import { withFinishedTurn, withLiveRow } from '../../../state/settle/live-row'

export interface SideState {
  /**
   * Null until a first load succeeds. A later failed read leaves the task as it was.
   */
  readonly task: TaskRecord | null
  /** Its answer streams here. */
  readonly busy: boolean
  /** Whether it still works on something that this page does not follow. */
  readonly check: 'open' | 'ready' | 'unknown'
  /**
   * Empty when there is nothing to report.
   */
  readonly error: string
  /** It went on as a task, which was deleted. */
  readonly isGone: boolean
  /**
   * In milliseconds. Set when a stream is opened and then moved on by its events.
   */
  readonly lastEventAt: number | null
}

const BLANK: SideState = {
  task: null,
  busy: false,
  check: 'open',
  error: '',
  isGone: false,
  lastEventAt: null,
}

/**
 * Load comes before send: without a task there is no list to put the prompt or the answer in, and
 * they would not show. A closed session can be loaded again.
 */
export interface SideSession {
  readonly state: Store<SideState>
  /** Answers whether the conversation could be had. */
  readonly load: () => Promise<boolean>
  readonly send: (text: string, attachmentIds?: readonly string[]) => void
  readonly stop: () => Promise<unknown>
  /** Looks again whether it still works. */
  readonly recheck: () => Promise<void>
  readonly close: () => void
}

const CALLS = {
  fetchSessionResult,
  fetchInFlightStatus,
  streamMessage,
  tailInFlight,
  cancelResponse,
}

/**
 * Codes that mean the line was lost. The turn itself may still run on the server, so these lead to
 * another look or to the check 'unknown'.
 */
const STREAM_FAILURES: readonly string[] = [
  'stream_error',
  'reconnect_error',
  'stalled',
  'interrupted',
]
/**
 * Counts breaks until a stream is done, which sets the count back to 0.
 */
const MOST_RETRIES = 2

type Found = 'idle' | 'attached' | 'unknown'

/**
 * The activity is replaced as events come in; whoever needs the latest reads it from here and
 * keeps no copy.
 */
interface Stream {
  readonly controller: StreamController
  activity: TurnActivity
}

interface BrokenStream {
  readonly message: string
  readonly code: string
  /** What the turn was to answer, where it was sent from here. */
  readonly sent: string | null
  readonly activity: TurnActivity
}

/** @param onRefused takes a message back that the side never got */
export function openSideSession(
  side: ComparedSide,
  onRefused: (text: string) => void,
  calls: typeof CALLS = CALLS,
): SideSession {
  const id = side.conversationId ?? ''
  const state = createStore(BLANK)
  // Set while a turn is followed. Refresh and look both test it, so it has to be null before a
  // finished turn is read again.
  let stream: Stream | null = null
  let retries = 0
  /** Keeps a question until the server tells that it has it: the page may be left before. */
  const unconfirmed = `side:${id}:sending`
  let isClosed = false

  // After closing, late answers and callbacks still arrive. They are dropped here, so callers need
  // no check of their own.
  const change = (patch: Partial<SideState>) => {
    if (!isClosed) state.set({ ...state.get(), ...patch })
  }
  const changeMessages = (
    next: (messages: readonly DisplayMessage[]) => TaskRecord['messages'],
  ) => {
    const { task } = state.get()
    if (task) change({ task: { ...task, messages: next(task.messages) } })
  }

  // Reads the stored conversation and settles the question that was still unconfirmed. A failed
  // read returns before that, so the draft waits for the next one.
  async function refresh(): Promise<SessionResult['status']> {
    const answer = await calls.fetchSessionResult(id, { timeoutMs: SHORT_REQUEST_TIMEOUT_MS })
    // What streams by now is newer.
    if (answer.status !== 'ok' || stream) return answer.status
    const { task } = answer
    change({ task: { ...task, ...pageOf(task) } })
    // The draft's id doubles as the local key of the sent message, which is how the question is
    // looked for among the stored ones. Both are read before the draft is deleted.
    const sent = { text: getComposerDraft(unconfirmed), id: draftIdOf(unconfirmed) ?? '' }
    const hasArrived = keysIn(withOwnKeys(task.messages, [sent])).has(sent.id)
    if (sent.text !== '' && !hasArrived) onRefused(sent.text)
    // Deleted whether it arrived or was handed back; otherwise the next read would hand it back
    // again.
    deleteComposerDraft(unconfirmed)
    return 'ok'
  }

  // Asks whether a turn runs and follows it if so. A side that was continued as a task counts as
  // idle without asking.
  async function look(): Promise<Found> {
    if (side.continuedAt) return 'idle'
    const waiting = { strict: true, timeoutMs: SHORT_REQUEST_TIMEOUT_MS }
    // A failed request becomes null and so 'unknown', which keeps it apart from an answer that
    // nothing runs.
    const status = await calls.fetchInFlightStatus(id, waiting).catch(() => null)
    if (!status) return 'unknown'
    // Tested after the wait, in which a stream may have started or the page may have been closed.
    // 'idle' can therefore also mean that a stream is already followed.
    if (!status.in_flight || stream || isClosed) return 'idle'
    follow((callbacks) => calls.tailInFlight(id, callbacks), null)
    return 'attached'
  }

  const note = (found: Found) => change({ check: found === 'unknown' ? 'unknown' : 'ready' })

  // Expects that the stream is gone, or refresh would leave the stored answer aside. The error
  // survives the read, since refresh does not touch it.
  async function finish(error = ''): Promise<void> {
    change({ busy: false, error })
    await refresh()
  }

  /** @param sent what the turn was to answer, where it was sent from here */
  function follow(open: (callbacks: TurnCallbacks) => StreamController, sent: string | null): void {
    // Taken now, because the draft is deleted once the question is confirmed.
    const localKey = draftIdOf(unconfirmed)
    // Reads the activity when the frame is drawn, so several events within one frame cost one
    // redraw.
    const draw = () => changeMessages((messages) => withLiveRow(messages, own.activity))
    const frames = createFrameScheduler(draw)
    // Flushes first, so that the last piece of text reaches the messages before the turn is
    // closed.
    const end = () => {
      frames.flushPending()
      stream = null
    }
    change({ busy: true, error: '', lastEventAt: Date.now() })
    const controller = open({
      onEvent(event) {
        noteCheckEvent(event)
        const activity = applyTurnEvent(own.activity, event)
        const { userMessageId } = activity
        // True for the first event that names the user message. The prompt shown since sending
        // then gets its stored id, found by its local key.
        if (localKey && userMessageId && !own.activity.userMessageId) {
          const stored = { role: 'user', id: userMessageId, local_key: localKey } as const
          changeMessages((messages) => withStoredIds(messages, [stored]))
        }
        if (userMessageId) deleteComposerDraft(unconfirmed)
        if (activity !== own.activity) frames.request()
        own.activity = activity
        // Once a second is enough to tell that it is alive.
        const now = Date.now()
        // Opened at 0 ms, events at 400 and 1100 ms: the first changes nothing, the second passes
        // 1000 and is noted.
        if (now - (state.get().lastEventAt ?? 0) > 1000) change({ lastEventAt: now })
      },
      onDone() {
        retries = 0
        end()
        changeMessages((messages) => withFinishedTurn(messages, own.activity))
        void finish()
      },
      onError(message, { code }) {
        end()
        void recover({ message, code: textOf(code), sent, activity: own.activity })
      },
    })
    // The callbacks read this constant, so open must return before it calls one of them; earlier
    // access would throw.
    const own: Stream = { controller, activity: createTurnActivity() }
    stream = own
  }

  // Decides what a broken stream means: a refused message, a lost line or a failed turn. It either
  // ends attached to a new stream, with the side still busy, or goes through finish.
  async function recover({ message, code, sent, activity }: BrokenStream): Promise<void> {
    if (code === 'turn_in_progress' && sent !== null) {
      // Hands the text back while no stream is open. After look has attached one, refresh would
      // return early and the message would stay pending.
      await refresh()
      const error = sharedTranslator('artifacts')('compare.refused')
      // The error is set after attaching, because follow clears it.
      if ((await look()) === 'attached') return change({ error })
      note('unknown')
      return finish(error)
    }
    const isLost = STREAM_FAILURES.includes(code)
    // With a limit of 2, breaks one and two are retried and the third is not. A stall goes
    // straight to 'unknown'.
    const canRetry = isLost && code !== 'stalled' && retries < MOST_RETRIES
    if (canRetry) {
      retries += 1
      const found = await look()
      // If it is idle instead, the turn has ended meanwhile, and the read in finish brings its
      // result.
      if (found === 'attached') return
      if (found === 'unknown') note(found)
    } else if (isLost) note('unknown')
    // Where the server can't tell any more how it went on, this is all there is of the answer.
    const cutOff = { ...activity, incompleteReason: activity.incompleteReason ?? code }
    // Stays visible if the read in finish fails; a successful one replaces it with the stored
    // messages.
    changeMessages((messages) => withFinishedTurn(messages, cutOff))
    // The server's own words for a failed turn stand in the conversation.
    return finish(isLost ? message : '')
  }

  return {
    state,
    async load() {
      // An effect that runs again closes and then loads the same session, which has to take
      // changes again.
      isClosed = false
      change({ error: '', isGone: false, check: 'open' })
      const found = await refresh()
      if (found !== 'ok') {
        const isGone = found === 'not_found'
        const t = sharedTranslator('artifacts')
        change({ isGone, error: t(isGone ? 'compare.sideGone' : 'compare.loadSideFailed') })
        return false
      }
      // Looks after reading: with a stream attached first, the stored messages would be ignored.
      note(await look())
      return true
    },
    send(text, attachmentIds = []) {
      // Stored before its id is asked for. The same id goes to the shown prompt and to the server,
      // so that the two can be matched later.
      setComposerDraft(unconfirmed, text)
      const localKey = draftIdOf(unconfirmed)
      const created_at = new Date().toISOString()
      const prompt = { role: 'user', content: text, local_key: localKey, created_at } as const
      changeMessages((messages) => [...messages, prompt])
      const { projectId, model, reasoningEffort } = side
      const picks = { projectId, model, reasoningEffort, attachmentIds, localKey }
      follow((callbacks) => calls.streamMessage(id, text, { ...picks, ...callbacks }), text)
    },
    // Asks the server and leaves the stream open; the side stops being busy when a callback ends
    // that stream.
    stop: () => calls.cancelResponse(id),
    async recheck() {
      const found = await look()
      note(found)
      // Idle is also the answer while a stream is followed, so this is tested again before
      // finishing, which would lower busy.
      if (found === 'idle' && !stream) await finish()
    },
    // Marks it closed before aborting, so that callbacks from the abort change nothing. The
    // unconfirmed draft stays for the next load.
    close() {
      isClosed = true
      stream?.controller.abort()
      stream = null
    },
  }
}
