/*
 * Lets tests run the session classes without a real page. The tabs write calls into a log, and
 * what they read comes from fields that a test sets. `fakeBrowser` puts one `LiveSessions` over
 * the tab factory and hands it to both the agent's and the person's browser, so both work on the
 * same sessions, while the test moves time through `clock`.
 */
import type { PageAnswer, PageElement } from '../../../shared/browser/page'
import type { BrowserState } from '../../../shared/ipc-records'
import { AgentBrowser } from '../sessions/agent-browser'
import { LiveSessions } from '../sessions/live-sessions'
import { PersonBrowser } from '../sessions/person-browser'
import type { BrowserTab, TabFactory, TabHooks } from '../tab-types'

/** A tab without a page: it notes what it is told, and what it reads is set by the test. */
export interface FakeTab extends BrowserTab {
  /**
   * The fake never calls these itself; a test calls them to play the page's part.
   */
  readonly hooks: TabHooks
  readonly log: string[]
  url: string
  elements: readonly PageElement[]
  /** Holds reads and steps back until it ends. */
  busy: Promise<void>
}

export function fakeTabs() {
  const tabs: FakeTab[] = []
  const factory: TabFactory = {
    // Tabs stay in the list in order of creation, even after `close`, so their logs can still be
    // read.
    create(hooks, url) {
      const tab = fakeTab(hooks, url ?? 'about:blank')
      tabs.push(tab)
      return tab
    },
  }
  return { tabs, factory }
}

export function fakeTab(hooks: TabHooks, url: string): FakeTab {
  const log: string[] = []
  // Values are logged as JSON: `note('load')('a.b')` adds `load "a.b"`, and a call without values
  // adds the bare word.
  const note =
    (what: string) =>
    (...values: readonly unknown[]) =>
      void log.push([what, ...values.map((value) => JSON.stringify(value))].join(' '))
  return {
    hooks,
    log,
    url,
    elements: [],
    busy: Promise.resolve(),
    title: 'Page',
    loading: false,
    canGoBack: false,
    canGoForward: false,
    dialog: null,
    answerDialog: note('dialog'),
    // Address and elements are taken after the wait, so changes made while `busy` holds show up in
    // the answer. The text is exactly `maxText` long, which reveals the limit that was passed.
    async read(maxText) {
      await this.busy
      return pageOf(this.url, this.elements, 'x'.repeat(maxText))
    },
    async screenshot(annotate, quality) {
      await this.busy
      note('screenshot')(annotate, quality)
      return { jpeg: Buffer.from('jpeg'), width: 10, height: 5 }
    },
    async aim() {
      return { url: this.url, on: null }
    },
    // Logged before the wait, unlike a screenshot, so a test can see that a held step has begun.
    async act(request) {
      note('act')(request.step.action)
      await this.busy
      return null
    },
    mayLeave: async () => true,
    async load(to) {
      note('load')(to)
      this.url = to
    },
    back: async () => note('back')(),
    forward: async () => note('forward')(),
    reload: async () => note('reload')(),
    watchSecrets: note('watch'),
    show: ({ width }) => note('show')(width),
    park: ({ width }) => note('park')(width),
    focus: note('focus'),
    abortInput: note('abort'),
    close: note('close'),
  }
}

export const pageOf = (url: string, elements: readonly PageElement[], text = ''): PageAnswer => ({
  url,
  title: 'Page',
  scroll: { y: 0, height: 800, viewport: 800 },
  elements,
  text,
  truncated: false,
  challenges: [],
})

/** The browsers of all tasks over fake tabs, with a clock of the test's own. */
export function fakeBrowser() {
  const { tabs, factory } = fakeTabs()
  const states: BrowserState[] = []
  // `tick` is null unless a timer is running; changing `now` alone doesn't call it.
  const clock = { now: 1_000_000, tick: null as (() => void) | null }
  const live = new LiveSessions({
    factory,
    emit: (state) => void states.push(state),
    refusedDestination: (url) => (url.includes('refused') ? 'that address is blocked' : null),
    now: () => clock.now,
    every(tick) {
      clock.tick = tick
      return () => {
        clock.tick = null
      }
    },
  })
  live.setAvailable(true)
  const agent = new AgentBrowser(live, async (site) => ({
    present: site === 'a.b',
    expiresAt: null,
  }))
  return { tabs, states, clock, live, agent, person: new PersonBrowser(live) }
}
