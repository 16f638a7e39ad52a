import { BridgeError } from '../../../shared/browser/contract'
import type { PageAnswer, StepAim } from '../../../shared/browser/page'
import type { ControlRequest } from '../../../shared/browser/requests'
import type { BrowserStep, StepRequest } from '../../../shared/browser/steps'
import type { BrowserControl, BrowserTabInfo } from '../../../shared/ipc-records'
import type { StoredSite } from '../browser-store'
import type { Screenshot } from '../tab-types'
import { agentRead, readUndisturbed, readWatched, requireAgentHolds, setControl } from './control'
import type { LiveSessions } from './live-sessions'
import {
  activate,
  activeTab,
  addTab,
  emitState,
  markUsed,
  pageAddress,
  removeTab,
  tabInfo,
  tabOf,
  type TaskSession,
} from './task-session'

/** Steps that may open a pop-up, as a person's press does. */
const INPUT_STEPS: ReadonlySet<BrowserStep['action']> = new Set([
  'click',
  'press',
  'type',
  'drag',
  'hover',
  'scroll',
])
const TEXT_AFTER_STEP = 3000

interface StepAnswer {
  readonly ok: true
  readonly url: string
  /** What the page doesn't tell: that it wants a file, say. */
  readonly note?: string
  readonly page?: PageAnswer
}
/** Whether the browser is still signed in to a site, as far as cookies tell. */
export interface CookieStatus {
  readonly present: boolean
  readonly expiresAt: string | null
}
export interface SiteStatus extends StoredSite {
  readonly cookies_present: boolean
  readonly cookies_expire_at: string | null
}
interface SessionInfo {
  readonly session_id: string
  readonly running: true
  readonly url: string | null
  readonly title: string
  readonly viewers: 0 | 1
  readonly control: BrowserControl
  readonly created_at: string
  readonly last_active_at: string
}

/** What the agent may do with the browsers of its tasks. Who asks has been checked by the bridge. */
export class AgentBrowser {
  readonly #live: LiveSessions
  readonly #cookies: (site: string) => Promise<CookieStatus>

  constructor(live: LiveSessions, cookies: (site: string) => Promise<CookieStatus>) {
    this.#live = live
    this.#cookies = cookies
  }

  open(id: string, url: string | null): { readonly created: boolean; readonly url: string | null } {
    this.#live.requireAvailable()
    this.#live.requireAllowed(url)
    const open = this.#live.get(id)
    if (open) markUsed(open)
    return { created: !open, url: pageAddress(activeTab(open ?? this.#live.create(id, url))) }
  }

  info(id: string): SessionInfo {
    this.#live.requireAvailable()
    const session = this.#live.get(id)
    if (!session) throw new BridgeError('not_found', `no browser is open for ${id}`)
    const tab = activeTab(session)
    return {
      session_id: id,
      running: true,
      url: pageAddress(tab),
      title: tab.title,
      viewers: this.#live.stage.shownId === id ? 1 : 0,
      control: { ...session.control },
      created_at: new Date(session.createdAt).toISOString(),
      last_active_at: new Date(session.lastUsed).toISOString(),
    }
  }

  page(id: string, maxText: number, from = 0, asSeen = false): Promise<PageAnswer> {
    return this.#inTurn(id, (session) =>
      agentRead(session, () => activeTab(session).read(maxText, from, asSeen)),
    )
  }

  screenshot(id: string, annotate: boolean, quality: number): Promise<Screenshot> {
    return this.#inTurn(id, (session) =>
      agentRead(session, () => activeTab(session).screenshot(annotate, quality)),
    )
  }

  /** What a step would act on. */
  aim(id: string, request: StepRequest): Promise<StepAim> {
    return this.#inTurn(id, (session) => agentRead(session, () => activeTab(session).aim(request)))
  }

  action(id: string, request: StepRequest): Promise<StepAnswer> {
    return this.#inTurn(id, (session) => takeStep(session, request))
  }

  tabs(id: string): Promise<readonly BrowserTabInfo[]> {
    return this.#inTurn(id, (session) => session.tabs.map((tab) => tabInfo(session, tab)))
  }

  async newTab(id: string, url: string | null): Promise<BrowserTabInfo> {
    this.#live.requireAllowed(url)
    return this.#inTurn(id, (session) => {
      const tab = addTab(session, () => this.#live.newTab(session, url))
      activate(session, tab.id)
      return tabInfo(session, tab)
    })
  }

  activateTab(id: string, tabId: string): Promise<BrowserTabInfo> {
    return this.#inTurn(id, (session) => {
      const tab = tabOf(session, tabId)
      activate(session, tabId)
      return tabInfo(session, tab)
    })
  }

  closeTab(id: string, tabId: string): Promise<void> {
    return this.#inTurn(id, (session) =>
      removeTab(session, tabId, () => this.#live.newTab(session, null)),
    )
  }

  /** Hands the browser to the person. It holds at once, also while a call runs. */
  control(
    id: string,
    { reason, waitFor }: ControlRequest,
  ): BrowserControl & { readonly watching: boolean } {
    const session = this.#live.ensure(id)
    const control = setControl(session, { holder: 'human', reason, by: 'agent', waitFor })
    // What the page is like before the person begins.
    void readWatched(session)
    return { ...control, watching: session.watch !== null }
  }

  async sites(id: string, sites: readonly StoredSite[]): Promise<readonly SiteStatus[]> {
    this.#live.ensure(id)
    return Promise.all(
      sites.map(async (site) => {
        const { present, expiresAt } = await this.#cookies(site.site)
        return { ...site, cookies_present: present, cookies_expire_at: expiresAt }
      }),
    )
  }

  close(id: string): void {
    this.#live.requireAvailable()
    const session = this.#live.get(id)
    if (!session) return
    requireAgentHolds(session)
    this.#live.close(session)
  }

  /** One call of a task after another. Who holds the browser counts when a call's turn comes. */
  async #inTurn<Answer>(
    id: string,
    work: (session: TaskSession) => Answer | Promise<Answer>,
  ): Promise<Answer> {
    const session = this.#live.ensure(id)
    return session.inTurn(async () => {
      if (!session.isOpen) throw new BridgeError('not_found', "this task's browser was closed")
      requireAgentHolds(session)
      markUsed(session)
      return work(session)
    })
  }
}

/** Whoever heard of a failure would take the step again. */
function unlessLate(error: unknown): null {
  if (error instanceof BridgeError && error.code === 'page_busy') return null
  throw error
}

const savedNote = (name: string) =>
  `The page saves ${JSON.stringify(name)}: the person is asked whether to keep it.`

/** A step that was taken has succeeded, even when the browser then passed to the person. */
async function takeStep(session: TaskSession, request: StepRequest): Promise<StepAnswer> {
  session.stepRunning = INPUT_STEPS.has(request.step.action)
  if (session.stepRunning) session.hasOpenedWindow = false
  const before = new Set(session.downloads.map(({ id }) => id))
  let hindrance: string | null
  try {
    hindrance = await activeTab(session).act(request)
  } finally {
    session.stepRunning = false
    session.lastAgentStepAt = session.home.now()
  }
  emitState(session)
  const page =
    request.includePage && session.control.holder === 'agent'
      ? await readUndisturbed(session, () =>
          activeTab(session).read(TEXT_AFTER_STEP, 0, request.asSeen),
        ).catch(unlessLate)
      : null
  // What a step opens or saves arrives a moment later: the read has waited for it.
  const saved = session.downloads.filter(({ id, state }) => state === 'waiting' && !before.has(id))
  const note = [hindrance, ...saved.map(({ name }) => savedNote(name))].filter(Boolean).join(' ')
  return {
    ok: true,
    url: activeTab(session).url,
    ...(note && { note }),
    ...(page && { page: page.read }),
  }
}
