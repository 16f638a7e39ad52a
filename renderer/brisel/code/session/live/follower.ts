import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { isWindowVisible, onWindowVisibilityChange } from '../../../../lib/page/window-visibility'
import { haveSameFields } from '../../../../lib/same-fields'
import type { Store } from '../../../../lib/store'
import { codingApi } from '../../../api/coding/client'
import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'
import type { CodeDiffFile, GitState } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { subscribeCodingEvents } from '../../../api/coding/streams'
import { keepSame } from './keep-same'
import { addEvents, EMPTY_LOG, type EventLog } from './event-log'
import { oneAtATime } from './one-at-a-time'

const TICK_MS = 2500
/** While the stream tells everything, and while the server stays away. */
const LONGEST_POLL_MS = 30_000
/** Events that come one by one are shown together, once a frame. */
const FLUSH_MS = 16
const REVIEW_PAUSE_MS = 150

/** What is known of the task that is followed. Its events come too often to stand here. */
export interface LiveSession {
  readonly sessionId: string | null
  readonly session: CodingSession | null
  readonly git: GitState | null
  /** What the task changed. */
  readonly diff: readonly CodeDiffFile[]
  /** Before that, an empty list says nothing. */
  readonly isDiffKnown: boolean
  /** Why the changes may be others by now. */
  readonly diffError: string
  readonly loading: boolean
  /** Why it may be out of date. */
  readonly error: string
}

export const NOTHING_LIVE: LiveSession = {
  sessionId: null,
  session: null,
  git: null,
  diff: [],
  isDiffKnown: false,
  diffError: '',
  loading: false,
  error: '',
}

export interface LiveEvents extends EventLog {
  readonly sessionId: string | null
  /** Nobody knows yet whether there are any. */
  readonly isLoading: boolean
}

export const NO_EVENTS: LiveEvents = { ...EMPTY_LOG, sessionId: null, isLoading: true }

/** Where the follower tells what it knows. */
interface Told {
  readonly session: Store<LiveSession>
  readonly events: Store<LiveEvents>
}

/** Where it knows it from. */
export interface SessionSource extends Pick<
  typeof codingApi,
  'session' | 'events' | 'git' | 'diff'
> {
  readonly subscribe: typeof subscribeCodingEvents
}

const SERVER: SessionSource = { ...codingApi, subscribe: subscribeCodingEvents }

type Types = ReadonlySet<CodingEventType>
const CHANGES_SESSION: Types = new Set(['session', 'approval', 'error', 'command_result'])
const CHANGES_FILES: Types = new Set(['file_change', 'diff', 'session'])

const isAnyOf = (events: readonly CodingEvent[], types: Types): boolean =>
  events.some(({ type }) => types.has(type))

/** Keeps what is known of one task up to date, by its stream and, where that fails, by asking. */
export class SessionFollower {
  readonly #id: string
  readonly #told: Told
  readonly #server: SessionSource
  #isOver = false
  /** The number of the last event that is known. */
  #cursor = 0
  #waiting: CodingEvent[] = []
  #flushTimer: ReturnType<typeof setTimeout> | undefined
  #reviewTimer: ReturnType<typeof setTimeout> | undefined
  #pollTimer: ReturnType<typeof setInterval> | undefined
  #endWatch = () => {}
  #endStream: (() => void) | null = null
  #isStreaming = false
  #hasHistory = false
  #ticks = 0
  #failures = 0

  constructor(id: string, told: Told, server = SERVER) {
    this.#id = id
    this.#told = told
    this.#server = server
  }

  start(): void {
    const { session, events } = this.#told
    // Who comes back to the task that was open last finds it as it was, and what happened since.
    if (events.get().sessionId === this.#id) {
      this.#cursor = events.get().events.at(-1)?.seq ?? 0
    } else {
      session.set({ ...NOTHING_LIVE, sessionId: this.#id, loading: true })
      events.set({ ...NO_EVENTS, sessionId: this.#id })
    }
    void this.#loadSession()
    void this.#loadHistory()
    void this.refreshReview()
    this.#pollTimer = setInterval(() => this.#tick(), TICK_MS)
    this.#endWatch = onWindowVisibilityChange(() => {
      if (isWindowVisible()) this.#openStream()
      else this.#closeStream()
      void this.#poll()
    })
  }

  end(): void {
    this.#isOver = true
    this.#closeStream()
    this.#endWatch()
    clearInterval(this.#pollTimer)
    clearTimeout(this.#flushTimer)
    clearTimeout(this.#reviewTimer)
  }

  /** What a person did to the task shows at once. */
  readonly refresh = async (keepsFiles = false): Promise<void> => {
    await this.#catchUp()
    if (!keepsFiles) await this.refreshReview()
  }

  /** Reads what the task changed. Where that fails, the last that is known stays. */
  readonly refreshReview = oneAtATime(async () => {
    if (this.#isOver) return
    await Promise.allSettled([
      this.#server.git(this.#id).then((git) => this.#change({ git })),
      this.#server.diff(this.#id).then(
        (diff) => this.#change({ diff, isDiffKnown: true, diffError: '' }),
        (failure: unknown) => {
          const words = sharedTranslator('code')('session.refreshFailed')
          this.#change({ diffError: messageOf(failure, words) })
        },
      ),
    ])
  })

  /** What comes after the person has left the task is dropped. */
  #change(fields: Partial<LiveSession>): void {
    if (this.#isOver) return
    const { session: store } = this.#told
    const live = store.get()
    const news = Object.entries(fields).map(([name, value]) => [
      name,
      keepSame(Reflect.get(live, name), value),
    ])
    const next: LiveSession = { ...live, ...Object.fromEntries(news) }
    if (!haveSameFields(live, next)) store.set(next)
  }

  readonly #readSession = oneAtATime(async () =>
    this.#change({ session: await this.#server.session(this.#id) }),
  )

  async #loadSession(): Promise<void> {
    try {
      await this.#readSession()
      this.#change({ error: '' })
    } catch (failure) {
      this.#fail(failure, 'loadFailed')
    }
    this.#change({ loading: false })
  }

  async #loadHistory(): Promise<void> {
    try {
      await this.#readEvents()
    } catch {
      this.#change({ error: sharedTranslator('code')('session.historyReconnecting') })
    }
    this.#hasHistory = true
    this.#showEvents({ isLoading: false })
    this.#openStream()
  }

  #fail(failure: unknown, otherwise: 'loadFailed' | 'refreshFailed'): void {
    const words = sharedTranslator('code')(`session.${otherwise}`)
    this.#change({ error: messageOf(failure, words) })
  }

  async #readEvents(): Promise<readonly CodingEvent[]> {
    const page = await this.#server.events(this.#id, this.#cursor)
    this.#cursor = Math.max(this.#cursor, page.next_seq)
    this.#take(page.items)
    this.#flush()
    return page.items
  }

  #take(events: readonly CodingEvent[]): void {
    for (const event of events) {
      this.#waiting.push(event)
      this.#cursor = Math.max(this.#cursor, event.seq)
    }
  }

  #flush(): void {
    clearTimeout(this.#flushTimer)
    this.#flushTimer = undefined
    const waiting = this.#waiting
    this.#waiting = []
    if (waiting.length > 0) {
      this.#showEvents({ ...addEvents(this.#told.events.get(), waiting), isLoading: false })
    }
  }

  #showEvents(fields: Partial<LiveEvents>): void {
    const { events: store } = this.#told
    const next = { ...store.get(), ...fields }
    if (!this.#isOver && !haveSameFields(store.get(), next)) store.set(next)
  }

  // --- The stream ---------------------------------------------------------------------------

  #openStream(): void {
    if (this.#endStream || this.#isOver || !this.#hasHistory || !isWindowVisible()) return
    this.#endStream = this.#server.subscribe(this.#id, {
      after: () => this.#cursor,
      onEvent: (event) => this.#hear(event),
      onOpen: () => {
        this.#isStreaming = true
        if (this.#told.session.get().error) void this.#poll()
      },
      onLost: (goesOn) => {
        this.#isStreaming = false
        if (!goesOn) this.#endStream = null
        this.#change({ error: sharedTranslator('code')('session.liveDisconnected') })
      },
    })
  }

  #closeStream(): void {
    this.#endStream?.()
    this.#endStream = null
    this.#isStreaming = false
  }

  #hear(event: CodingEvent): void {
    this.#change({ error: '' })
    this.#take([event])
    this.#flushTimer ??= setTimeout(() => this.#flush(), FLUSH_MS)
    if (CHANGES_SESSION.has(event.type)) this.#readSession().catch(() => undefined)
    if (CHANGES_FILES.has(event.type)) this.#reviewSoon()
  }

  #reviewSoon(): void {
    this.#reviewTimer ??= setTimeout(() => {
      this.#reviewTimer = undefined
      void this.refreshReview()
    }, REVIEW_PAUSE_MS)
  }

  // --- Asking, as a safety net --------------------------------------------------------------

  #tick(): void {
    this.#ticks += 1
    const pause = this.#isStreaming
      ? LONGEST_POLL_MS
      : Math.min(TICK_MS * 2 ** Math.max(0, this.#failures - 1), LONGEST_POLL_MS)
    if (this.#ticks * TICK_MS >= pause) void this.#poll()
  }

  readonly #poll = oneAtATime(async () => {
    if (!isWindowVisible() || this.#isOver) return
    this.#ticks = 0
    const { isReached, events } = await this.#catchUp()
    if (this.#isOver) return
    this.#failures = isReached ? 0 : this.#failures + 1
    // A stream that was given up begins again once the server is back.
    if (isReached) this.#openStream()
    if (isAnyOf(events, CHANGES_FILES)) this.#reviewSoon()
  })

  /** Reads the task and what happened since. One of them is enough to know that the server is there. */
  async #catchUp(): Promise<{
    readonly isReached: boolean
    readonly events: readonly CodingEvent[]
  }> {
    const [session, events] = await Promise.allSettled([this.#readSession(), this.#readEvents()])
    const isReached = session.status === 'fulfilled' || events.status === 'fulfilled'
    if (isReached) this.#change({ error: '' })
    else if (session.status === 'rejected') this.#fail(session.reason, 'refreshFailed')
    return { isReached, events: events.status === 'fulfilled' ? events.value : [] }
  }
}
