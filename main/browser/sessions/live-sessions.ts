import { BridgeError } from '../../../shared/browser/contract'
import type { BrowserState } from '../../../shared/ipc-records'
import type { BrowserTab, TabFactory, TabHooks } from '../tab-types'
import { askLogin, dropLogin, personHolds, readWatched } from './control'
import { WATCH_TICK_MS } from './hand-over-watch'
import { paced } from './paced'
import {
  activate,
  addTab,
  closedState,
  emitState,
  isFull,
  markPersonInput,
  markUsed,
  newSession,
  noteDownload,
  park,
  place,
  removeTab,
  type SessionHome,
  type Stage,
  type TaskSession,
} from './task-session'

const MAX_LIVE_SESSIONS = 6
const IDLE_CLOSE_MS = 15 * 60_000
/** A pop-up belongs to what somebody just did. */
const POPUP_INPUT_WINDOW_MS = 1000
/** Some pages change without end, and the app draws each state. */
const TELL_MS = 100

export interface LiveSessionsOptions {
  readonly factory: TabFactory
  readonly emit: (state: BrowserState) => void
  /** Why no page may reach an address, or null. */
  readonly refusedDestination: (url: string) => string | null
  readonly now?: () => number
  /** Starts a timer that repeats, and gives back how to stop it. */
  readonly every?: (act: () => void, ms: number) => () => void
}

function realEvery(act: () => void, ms: number): () => void {
  const timer = setInterval(act, ms).unref()
  return () => clearInterval(timer)
}

/** The browsers that are open, one a task. They share one profile: a site knows the person in each. */
export class LiveSessions {
  readonly #options: LiveSessionsOptions
  readonly #sessions = new Map<string, TaskSession>()
  readonly stage: Stage = { shownId: null, bounds: null, isUsable: false }
  readonly #home: SessionHome
  #isAvailable = false
  #stopWatching: (() => void) | null = null

  constructor(options: LiveSessionsOptions) {
    this.#options = options
    this.#home = {
      factory: options.factory,
      stage: this.stage,
      now: options.now ?? Date.now,
      emit: options.emit,
      watchesChanged: () => this.#syncWatchClock(),
    }
  }

  /** Whether the app's window is there. */
  get isAvailable(): boolean {
    return this.#isAvailable
  }

  get(id: string | null): TaskSession | undefined {
    return id === null ? undefined : this.#sessions.get(id)
  }

  setAvailable(isAvailable: boolean): void {
    this.#isAvailable = isAvailable
    if (!isAvailable) this.closeAll()
  }

  closeAll(): void {
    for (const session of this.#sessions.values()) this.close(session)
  }

  /**
   * Closes what nobody has used for long. The agent's next call brings a closed one back, blank.
   * @param sleptMs for how long the machine has slept since the last sweep, when nobody could use anything
   */
  sweepIdle(sleptMs = 0): void {
    const now = this.#home.now()
    for (const session of this.#sessions.values())
      session.lastUsed = Math.min(now, session.lastUsed + sleptMs)
    const oldest = now - IDLE_CLOSE_MS
    for (const session of this.#evictable()) if (session.lastUsed < oldest) this.close(session)
  }

  #evictable(): readonly TaskSession[] {
    return [...this.#sessions.values()].filter(
      ({ id, control }) => id !== this.stage.shownId && control.holder !== 'human',
    )
  }

  requireAvailable(): void {
    if (!this.#isAvailable)
      throw new BridgeError('browser_unavailable', "the app's window is closed")
  }

  requireAllowed(url: string | null): void {
    const reason = url === null ? null : this.#options.refusedDestination(url)
    if (reason !== null) throw new BridgeError('bad_request', reason)
  }

  create(id: string, url: string | null): TaskSession {
    this.#makeRoom()
    const session = newSession(id, this.#home)
    this.#sessions.set(id, session)
    try {
      session.activeTabId = addTab(session, () => this.newTab(session, url)).id
    } catch (error) {
      session.isOpen = false
      this.#sessions.delete(id)
      throw error
    }
    place(session)
    return session
  }

  #makeRoom(): void {
    while (this.#sessions.size >= MAX_LIVE_SESSIONS) {
      const [oldest] = this.#evictable().toSorted((one, other) => one.lastUsed - other.lastUsed)
      if (!oldest)
        throw new BridgeError(
          'at_capacity',
          `at most ${MAX_LIVE_SESSIONS} tasks keep a browser open, and the pane shows or the person holds each one; try again when the person finishes with one`,
        )
      this.close(oldest)
    }
  }

  close(session: TaskSession): void {
    session.isOpen = false
    session.watch = null
    this.#sessions.delete(session.id)
    this.#syncWatchClock()
    dropLogin(session)
    for (const { view } of session.tabs) view.close()
    if (this.stage.shownId === session.id) this.stage.shownId = null
    this.#options.emit(closedState(session.id, this.#home.now()))
  }

  /** The task's browser for a call of the agent: a closed one comes back, blank. */
  ensure(id: string): TaskSession {
    this.requireAvailable()
    const session = this.#sessions.get(id) ?? this.create(id, null)
    markUsed(session)
    return session
  }

  newTab(session: TaskSession, url: string | null): BrowserTab {
    return this.#options.factory.create(this.#hooksFor(session), url)
  }

  #hooksFor(session: TaskSession): TabHooks {
    const { now } = this.#home
    return {
      sessionId: session.id,
      changed: paced(() => emitState(session), TELL_MS),
      personInput: () => markPersonInput(session),
      popupAllowed() {
        const lastInput = Math.max(session.lastAgentStepAt, session.lastPersonInputAt)
        const isRecent = now() - lastInput <= POPUP_INPUT_WINDOW_MS
        const isAllowed =
          session.isOpen && !session.hasOpenedWindow && (session.stepRunning || isRecent)
        if (isAllowed) session.hasOpenedWindow = true
        return isAllowed
      },
      adopt(tab) {
        if (!session.isOpen || isFull(session)) return tab.close()
        const { id } = addTab(session, () => tab)
        // A page can't swap the tab that somebody looks at while the agent works.
        if (session.control.holder === 'human') return activate(session, id)
        park(session, tab)
        emitState(session)
      },
      closed: (tab) => {
        const own = session.tabs.find(({ view }) => view === tab)
        // Its last word may come once all of them are gone, and would open a new one.
        if (own && session.isOpen) removeTab(session, own.id, () => this.newTab(session, null))
      },
      login: (request) => askLogin(session, request),
      download: (entry) => noteDownload(session, entry),
      personHolds: () => personHolds(session),
      isOnlyTab: () => session.tabs.length === 1,
    }
  }

  #syncWatchClock(): void {
    const watched = [...this.#sessions.values()].some((session) => session.watch)
    if (watched && !this.#stopWatching) {
      const { every = realEvery } = this.#options
      this.#stopWatching = every(() => {
        for (const session of this.#sessions.values()) void readWatched(session)
      }, WATCH_TICK_MS)
    } else if (!watched && this.#stopWatching) {
      this.#stopWatching()
      this.#stopWatching = null
    }
  }
}
