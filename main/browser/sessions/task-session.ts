import { BridgeError } from '../../../shared/browser/contract'
import type {
  BrowserControl,
  BrowserDownload,
  BrowserState,
  BrowserTabInfo,
  StageBounds,
} from '../../../shared/ipc-records'
import { oneAtATime } from '../../../shared/queues'
import type { BrowserTab, LoginRequest, TabFactory } from '../tab-types'
import type { HandOverWatch } from './hand-over-watch'

const MAX_TABS = 20
/** Besides those that wait for the person's answer. */
const MAX_DOWNLOADS = 5
/** Where pages are laid out until the pane has told its place. */
const DEFAULT_BOUNDS: StageBounds = { x: 0, y: 0, width: 900, height: 800 }

export interface TabEntry {
  readonly id: string
  readonly view: BrowserTab
}

/** Where the pane shows pages, and whose. */
export interface Stage {
  shownId: string | null
  /** The last ones that could show a page. */
  bounds: StageBounds | null
  isUsable: boolean
}

/** What all tasks' browsers have in common. */
export interface SessionHome {
  readonly factory: TabFactory
  readonly stage: Stage
  readonly now: () => number
  readonly emit: (state: BrowserState) => void
  /** A hand-over began or ended to wait for something. */
  readonly watchesChanged: () => void
}

/** The browser of one task. */
export interface TaskSession {
  readonly id: string
  readonly home: SessionHome
  isOpen: boolean
  tabs: readonly TabEntry[]
  activeTabId: string
  nextTab: number
  control: BrowserControl
  /** Ends when somebody else takes the browser, or the same one anew. */
  turn: AbortController
  /** For the agent's calls. */
  readonly inTurn: ReturnType<typeof oneAtATime>
  /** A step runs that may open a pop-up, as a person's press does. */
  stepRunning: boolean
  readonly createdAt: number
  lastUsed: number
  lastAgentStepAt: number
  lastPersonInputAt: number
  /** The press or step that was last has opened its window. */
  hasOpenedWindow: boolean
  login: LoginRequest | null
  downloads: readonly BrowserDownload[]
  watch: HandOverWatch | null
}

const agentsControl = (since: number): BrowserControl => ({
  holder: 'agent',
  reason: '',
  since,
  seq: 0,
  by: 'agent',
})

export function newSession(id: string, home: SessionHome): TaskSession {
  const now = home.now()
  return {
    id,
    home,
    isOpen: true,
    tabs: [],
    activeTabId: '',
    nextTab: 1,
    control: agentsControl(now),
    turn: new AbortController(),
    inTurn: oneAtATime(),
    stepRunning: false,
    createdAt: now,
    lastUsed: now,
    lastAgentStepAt: 0,
    lastPersonInputAt: 0,
    hasOpenedWindow: false,
    login: null,
    downloads: [],
    watch: null,
  }
}

export const markUsed = (session: TaskSession): void => {
  session.lastUsed = session.home.now()
}

export const markPersonInput = (session: TaskSession): void => {
  session.lastPersonInputAt = session.home.now()
  session.hasOpenedWindow = false
  markUsed(session)
}

// --- Tabs --------------------------------------------------------------------------------------

const entryOf = (session: TaskSession, tabId: string): TabEntry | undefined =>
  session.tabs.find((tab) => tab.id === tabId)

export function activeTab(session: TaskSession): BrowserTab {
  const entry = entryOf(session, session.activeTabId)
  if (!entry) throw new BridgeError('internal', 'the task has no active tab')
  return entry.view
}

export function tabOf(session: TaskSession, tabId: string): TabEntry {
  const entry = entryOf(session, tabId)
  if (!entry) throw new BridgeError('tab_not_found', `no tab ${tabId}`)
  return entry
}

export const isFull = (session: TaskSession): boolean => session.tabs.length >= MAX_TABS

/** Adds a tab behind the others. A number is never given twice. */
export function addTab(session: TaskSession, view: () => BrowserTab): TabEntry {
  if (isFull(session))
    throw new BridgeError('bad_request', `a task can have at most ${MAX_TABS} tabs`)
  const entry = { id: `t${session.nextTab}`, view: view() }
  session.nextTab += 1
  session.tabs = [...session.tabs, entry]
  return entry
}

export function activate(session: TaskSession, tabId: string): void {
  session.activeTabId = tabId
  place(session)
  emitState(session)
}

export function removeTab(session: TaskSession, tabId: string, blank: () => BrowserTab): void {
  const { view } = tabOf(session, tabId)
  session.tabs = session.tabs.filter((tab) => tab.id !== tabId)
  view.close()
  if (session.tabs.length === 0) addTab(session, blank)
  const last = session.tabs.at(-1)
  if (last && !entryOf(session, session.activeTabId)) activate(session, last.id)
  else emitState(session)
}

const boundsOf = ({ home }: TaskSession): StageBounds => home.stage.bounds ?? DEFAULT_BOUNDS

export const park = (session: TaskSession, tab: BrowserTab): void => tab.park(boundsOf(session))

/** Shows the active tab if the pane shows this task. All others stay readable out of sight. */
export function place(session: TaskSession): boolean {
  const { stage } = session.home
  const isShown = stage.shownId === session.id && stage.isUsable
  for (const { id, view } of session.tabs) {
    if (isShown && id === session.activeTabId) view.show(boundsOf(session))
    else park(session, view)
  }
  return isShown && entryOf(session, session.activeTabId) !== undefined
}

// --- What the pane and the agent see -----------------------------------------------------------

export const tabInfo = (session: TaskSession, { id, view }: TabEntry): BrowserTabInfo => ({
  id,
  url: view.url,
  title: view.title,
  active: id === session.activeTabId,
})

/** The address as the agent's answers name it: none for a blank page. */
export const pageAddress = ({ url }: BrowserTab): string | null =>
  url === '' || url === 'about:blank' ? null : url

export function emitState(session: TaskSession): void {
  if (!session.isOpen || !entryOf(session, session.activeTabId)) return
  const { url, title, loading, canGoBack, canGoForward, dialog } = activeTab(session)
  session.home.emit({
    sessionId: session.id,
    open: true,
    url,
    title,
    loading,
    canGoBack,
    canGoForward,
    tabs: session.tabs.map((tab) => tabInfo(session, tab)),
    control: { ...session.control },
    watching: session.watch !== null,
    login: session.login && { host: session.login.host },
    dialog,
    downloads: session.downloads,
  })
}

export const closedState = (sessionId: string, now: number): BrowserState => ({
  sessionId,
  open: false,
  url: '',
  title: '',
  loading: false,
  canGoBack: false,
  canGoForward: false,
  tabs: [],
  control: agentsControl(now),
  login: null,
  dialog: null,
  downloads: [],
})

/** The newest first. Those that wait for an answer stay, however old. */
export function noteDownload(session: TaskSession, entry: BrowserDownload): void {
  const others = session.downloads.filter(({ id }) => id !== entry.id)
  session.downloads = [entry, ...others].filter(
    ({ state }, place) => place < MAX_DOWNLOADS || state === 'waiting',
  )
  emitState(session)
}
