import { BridgeError, STEP_TIMEOUT_MS } from '../../shared/browser/contract'
import type { PageAnswer, StepAim } from '../../shared/browser/page'
import type { BrowserStep, StepRequest } from '../../shared/browser/steps'
import { diagnostic } from '../../shared/diagnostics'
import type { BrowserDialog, BrowserDialogAnswer, StageBounds } from '../../shared/ipc-records'
import type { Point, View, ViewInput } from '../../shell/types'
import { AgentInput, realPacing } from './input'
import { takeScreenshot } from './screenshot'
import { runStep, type StepHost } from './steps'
import { TabAim } from './tab-aim'
import { TabDialogs } from './tab-dialogs'
import { takenOver, unlessTakenOver, within } from './tab-limits'
import { mayLeadOn, wantsToStay } from './tab-loading'
import { MAX_ELEMENTS, plainAddress, TabPage } from './tab-page'
import { tabRules } from './tab-rules'
import type { BrowserTab, Screenshot, ShowMenu, TabContext, TabHooks } from './tab-types'

/** Steps that press nothing in the page. */
const LEAVES_ALONE: ReadonlySet<BrowserStep['action']> = new Set([
  'navigate',
  'back',
  'forward',
  'reload',
  'wait',
])
const BLANK = 'about:blank'
/** Left of a step's time for its answer. */
const ANSWER_MS = 1000
/** For a window that a press has opened. */
const POPUP_MS = 5000
const TRY_AGAIN_MS = 50
const REVIVES_ONCE_IN_MS = 30_000

const MOVED =
  'another page came to where this was meant to go, so it was held back; read the page again'
const NOTHING_PRESSED: Pick<ViewInput, 'wantsFile' | 'wasRefused'> = {
  wantsFile: false,
  wasRefused: false,
}
const CUT_OFF = 'The connection broke off, and only a part of this page is there.'
const note = (event: string, error: unknown) =>
  diagnostic('main.browser-view', 'INFO', event, error)

/** A tab's page, and the ports of this machine that it may not reach. */
export interface TabOptions {
  readonly context: TabContext
  readonly hooks: TabHooks
  readonly closedPorts: () => readonly number[]
  readonly showMenu: ShowMenu
}

/** What a tab begins with: an address, or a pop-up that has a page already. */
type Beginning = { readonly url: string | null } | { readonly adopted: View }

export class Tab implements BrowserTab {
  readonly #options: TabOptions
  readonly #dialogs: TabDialogs
  readonly #opening: Promise<View>
  readonly #page: TabPage
  readonly #aim: TabAim
  #view: View | null = null
  readonly #beganBlank: boolean
  #placement: (view: View) => void = (view) => view.park()
  /** Where the agent's last step left the pointer. */
  #mouse: Point | null = null
  #step: AbortController | null = null
  #input: ViewInput | null = null
  /** What came of the last input that the page itself doesn't tell. */
  #outcome = NOTHING_PRESSED
  #isClosed = false
  /** Windows that the page has asked for and that are no tabs yet. */
  #popupsComing = 0
  #diedAt = -Infinity

  constructor(options: TabOptions, beginning: Beginning) {
    this.#options = options
    this.#dialogs = new TabDialogs(() => options.hooks.changed())
    this.#page = new TabPage(() => this.#opening, this.#dialogs)
    this.#aim = new TabAim(this.#page, () => this.url)
    this.#beganBlank = !('adopted' in beginning)
    if ('adopted' in beginning) {
      this.#opening = Promise.resolve(beginning.adopted)
      this.#meet(beginning.adopted)
    } else {
      this.#opening = this.#open()
      const first = beginning.url === null ? this.#opening : this.load(beginning.url)
      first.catch((error: unknown) => note('browser_view_first_page_did_not_load', error))
    }
  }

  async #open(): Promise<View> {
    const { context } = this.#options
    const window = context.window()
    if (!window) throw new BridgeError('browser_unavailable', "the app's window is closed")
    const view = await window.addView({ partition: context.profile() }, null)
    if (this.#isClosed) {
      await window.removeView(view)
      throw new Error('The tab was closed before it had opened')
    }
    this.#meet(view)
    // An empty page loads nothing that would tell.
    this.#options.hooks.changed()
    return view
  }

  /** Everything here is set before the page loads, or, for a pop-up, before it hears of us. */
  #meet(view: View): void {
    const { context, hooks } = this.#options
    this.#view = view
    context.register(view, hooks)
    this.#page.arrival.follow(view)
    const onPopup = () => (this.#popupsComing += 1)
    const onLeave = this.#page.arrival.leave
    const mayLeave = () => this.mayLeave()
    view.setRules(tabRules(view, { ...this.#options, onPopup, onLeave, mayLeave }, this.#dialogs))
    view.onStatus(() => hooks.changed())
    view.onNavigated(({ sameDocument }) => {
      if (!sameDocument) this.#dialogs.reset()
      hooks.changed()
      this.watchSecrets()
    })
    view.onLoaded(() => this.watchSecrets())
    view.onGone(() => {
      this.#dialogs.reset()
      hooks.changed()
      this.#revive(view)
    })
    view.onPersonInput(() => hooks.personInput())
    view.onAdopted((adopted) => {
      hooks.adopt(new Tab(this.#options, { adopted }))
      this.#popupsComing = Math.max(0, this.#popupsComing - 1)
    })
    view.onClosed(() => hooks.closed(this))
    this.#placement(view)
  }

  /** A page whose process ended comes back by itself, unless it ends each time. A form isn't sent again. */
  #revive(view: View): void {
    const now = Date.now()
    const isFirst = now - this.#diedAt > REVIVES_ONCE_IN_MS
    this.#diedAt = now
    if (isFirst && /^https?:/.test(view.url)) this.#page.arriving = view.load(view.url)
  }

  get url(): string {
    return plainAddress(this.#view?.url ?? '')
  }
  get title(): string {
    return this.#view?.status.title ?? ''
  }
  get loading(): boolean {
    return this.#view?.status.loading ?? true
  }
  get canGoBack(): boolean {
    return this.#view?.status.canGoBack === true || this.#hasLostStart
  }
  /**
   * The engine remembers fifty pages. The blank one, where people type addresses, is the first to go, and a
   * pop-up never had one: it needs it once the other tabs are gone.
   */
  get #hasLostStart(): boolean {
    const hasStart = this.#beganBlank || this.#options.hooks.isOnlyTab()
    return hasStart && !['', BLANK].includes(this.url)
  }
  get canGoForward(): boolean {
    return this.#view?.status.canGoForward ?? false
  }
  get dialog(): BrowserDialog | null {
    return this.#dialogs.current
  }
  answerDialog(answer: BrowserDialogAnswer): void {
    this.#dialogs.answer(answer)
  }

  read(maxText: number, from?: number, asSeen?: boolean): Promise<PageAnswer> {
    return this.#page.read(maxText, from, asSeen)
  }

  watchSecrets(): void {
    if (this.#isClosed || !this.#view || this.#view.gone) return
    this.#page.run({ kind: 'watch' }).catch((error: unknown) => {
      // A page that has moved on is watched anew.
      if (!this.#isClosed) note('browser_view_secret_watch_did_not_start', error)
    })
  }

  aim(request: StepRequest): Promise<StepAim> {
    return this.#aim.of(request)
  }

  async act(request: StepRequest): Promise<string | null> {
    const step = new AbortController()
    this.#step = step
    const { signal } = step
    const budget = STEP_TIMEOUT_MS + (request.step.action === 'wait' ? request.step.ms : 0)
    try {
      const work = Promise.race([this.#blocked(), this.#take(request, signal, Date.now() + budget)])
      return await within(work, budget, () => {
        this.abortInput()
        const why = 'a dialog may be open for the person to close'
        return new BridgeError('page_blocked', `the page stopped answering during the step; ${why}`)
      })
    } catch (error) {
      const isBlocked = error instanceof BridgeError && error.code === 'page_blocked'
      throw signal.aborted && !isBlocked ? takenOver() : error
    } finally {
      if (this.#step === step) this.#step = null
      this.#dialogs.onOpened = null
    }
  }

  /** @returns what the agent should know beside the page */
  async #take(request: StepRequest, signal: AbortSignal, deadline: number): Promise<string | null> {
    const notes: string[] = []
    this.#outcome = NOTHING_PRESSED
    const host = this.#stepHost(request, signal, notes)
    if (!LEAVES_ALONE.has(request.step.action) && (await host.ask({ kind: 'notice' })).isNotice)
      throw new BridgeError(
        'person_only',
        "the browser itself shows this page in place of the site's, and only the person decides there; open another address, or let the person look at it",
      )
    if (mayLeadOn(request)) await host.ask({ kind: 'heldBack' })
    const settled = this.#page.arrival.watch()
    await runStep(host, request)
    if (request.step.action === 'navigate' && this.#page.arrival.isCutOff) host.note(CUT_OFF)
    // Whoever takes over now comes after the step, and so does a page that takes its time.
    const follow = async () => {
      await settled()
      await this.#popupsArrived()
      notes.push(...(await this.#hindrances()))
    }
    if (mayLeadOn(request))
      await Promise.race([
        unlessTakenOver(signal, follow).catch(() => undefined),
        realPacing.sleep(deadline - Date.now() - ANSWER_MS),
      ])
    if (this.#outcome.wasRefused) throw new BridgeError('stale_element', MOVED)
    return notes.join(' ') || null
  }

  /** Why a press did nothing that shows. */
  async #hindrances(): Promise<readonly string[]> {
    const files = this.#outcome.wantsFile
      ? ['The page asks for a file, which only the person can choose: let them do it.']
      : []
    const wrong = (await this.#page.ask({ kind: 'heldBack' })).map(
      ({ id, name, why }) => `element ${id} ${JSON.stringify(name)}${why && ` (${why})`}`,
    )
    return wrong.length === 0
      ? files
      : [...files, `The form was not sent, since this is missing or wrong: ${wrong.join(', ')}.`]
  }

  /** Some fail without a word. */
  async #popupsArrived(): Promise<void> {
    // Whatever the press has opened is known once the page has answered, and the window around it.
    const told = this.#page
      .run({ kind: 'viewport' })
      .then(() => this.#options.context.window()?.zoom())
    await Promise.race([told, realPacing.sleep(POPUP_MS)])
    for (let waited = 0; this.#popupsComing > 0 && waited < POPUP_MS; waited += TRY_AGAIN_MS)
      await realPacing.sleep(TRY_AGAIN_MS)
    this.#popupsComing = 0
  }

  /** Fails when a dialog opens: whoever waited for the page would wait for the person. */
  #blocked(): Promise<never> {
    return new Promise((_, reject) => {
      const fail = () => {
        this.abortInput()
        reject(new BridgeError('page_blocked', this.#dialogs.hindrance ?? 'the page stands still'))
      }
      if (this.#dialogs.current) fail()
      else this.#dialogs.onOpened = fail
    })
  }

  #stepHost(request: StepRequest, signal: AbortSignal, notes: string[]): StepHost {
    const guard = <T>(work: () => Promise<T>) => unlessTakenOver(signal, work)
    const pacing = { ...realPacing, sleep: (ms: number) => guard(() => realPacing.sleep(ms)) }
    return {
      pacing,
      ask: (request) => guard(() => this.#page.ask(request)),
      note: (text) => void notes.push(text),
      load: (url) => guard(() => this.load(url)),
      move: (how) => guard(() => this[how]()),
      withInput: async (run) => {
        const start = this.#mouse ?? (await guard(() => this.#centre()))
        const input = await guard(async () => (await this.#opening).openInput())
        if (!input) throw new BridgeError('page_busy', 'the page is busy with another step')
        this.#input = input
        this.#outcome = input
        try {
          if (signal.aborted) throw takenOver()
          const frame = await guard(() => this.#aim.frameFor(request))
          if (frame) await guard(() => input.admit(frame.frameId))
          const hands = new AgentInput(input, pacing, start)
          await run(hands)
          this.#mouse = hands.position
        } finally {
          // After a step that was cut off the next one may have begun.
          if (this.#input === input) this.#input = null
          await input.end()
        }
      },
    }
  }

  async #centre(): Promise<Point> {
    const { width, height } = await this.#page.ask({ kind: 'viewport' })
    return { x: width / 2, y: height / 2 }
  }

  async screenshot(annotate: boolean, quality: number): Promise<Screenshot> {
    const { viewport, boxes } = annotate
      ? await this.#page.ask({ kind: 'snapshot', maxText: 0, maxElements: MAX_ELEMENTS })
      : { viewport: await this.#page.ask({ kind: 'viewport' }), boxes: [] }
    return takeScreenshot(await this.#opening, viewport.width, boxes, quality)
  }

  async mayLeave(): Promise<boolean> {
    const { current } = this.#dialogs
    // Any other dialog is left together with its page.
    if (!this.#view || (current && current.kind !== 'beforeunload')) return true
    if (!(await wantsToStay(this.#view))) return true
    const asked = { kind: 'beforeunload', message: '', defaultText: '' } as const
    return (await this.#dialogs.ask(asked, '')).accept
  }

  /** Under a dialog nothing moves. Only the person gets here then: an agent is refused. */
  async #leave(go: (view: View) => Promise<void>): Promise<void> {
    this.#dialogs.dismiss()
    try {
      await go(await this.#opening)
    } finally {
      // A page that was left for a file is still there.
      this.#dialogs.goOn()
    }
  }

  load(url: string): Promise<void> {
    const load = this.#leave((view) =>
      this.#page.arrival.load(view, url, this.#options.closedPorts()),
    )
    this.#page.arriving = load.catch(() => undefined)
    return load
  }
  back(): Promise<void> {
    return this.#leave(async (view) => {
      if (view.status.canGoBack) await this.#page.arrival.move(view, 'back')
      else if (this.#hasLostStart) await this.load(BLANK)
    })
  }
  forward(): Promise<void> {
    return this.#leave(async (view) => {
      if (view.status.canGoForward) await this.#page.arrival.move(view, 'forward')
    })
  }
  reload(): Promise<void> {
    return this.#leave((view) => this.#page.arrival.move(view, 'reload'))
  }

  show(bounds: StageBounds): void {
    this.#place((view) => view.place(bounds))
  }
  park(bounds: StageBounds): void {
    this.#place((view) => view.park(bounds))
  }
  #place(placement: (view: View) => void): void {
    if (this.#isClosed) return
    this.#placement = placement
    if (this.#view) placement(this.#view)
  }

  focus(): void {
    // A page that is gone needs no keys.
    this.#view?.focus().catch(() => undefined)
  }

  abortInput(): void {
    if (this.#isClosed) return
    this.#step?.abort()
    void this.#input?.end()
  }

  close(): void {
    if (this.#isClosed) return
    this.abortInput()
    this.#isClosed = true
    this.#dialogs.reset()
    const view = this.#view
    if (view)
      void this.#options.context
        .window()
        ?.removeView(view)
        .catch(() => undefined)
  }
}
