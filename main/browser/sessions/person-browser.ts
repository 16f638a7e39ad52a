import type { BrowserDialogAnswer, LoginAnswer, StageBounds } from '../../../shared/ipc-records'
import { handBack, setControl } from './control'
import type { LiveSessions } from './live-sessions'
import {
  activate,
  activeTab,
  emitState,
  markPersonInput,
  markUsed,
  place,
  type TaskSession,
} from './task-session'

/** Below that in either direction nobody can use a page. */
const MIN_VIEW_PX = 200

/** What the person does in the pane. A task without a browser has nothing to do it to. */
export class PersonBrowser {
  readonly #live: LiveSessions

  constructor(live: LiveSessions) {
    this.#live = live
  }

  show(id: string, bounds: StageBounds): { readonly exists: boolean; readonly drawn: boolean } {
    const session = this.#sessionOf(id)
    const before = this.#shown()
    this.#live.stage.shownId = session?.id ?? null
    this.#takeBounds(bounds)
    if (before && before !== session) {
      markUsed(before)
      place(before)
    }
    if (!session) return { exists: false, drawn: false }
    const drawn = place(session)
    emitState(session)
    return { exists: true, drawn }
  }

  setBounds(bounds: StageBounds): { readonly drawn: boolean } {
    this.#takeBounds(bounds)
    const session = this.#shown()
    return { drawn: session !== undefined && place(session) }
  }

  hide(): void {
    const session = this.#shown()
    this.#live.stage.shownId = null
    if (!session) return
    markUsed(session)
    place(session)
  }

  takeOver(id: string): void {
    const session = this.#sessionOf(id)
    if (session?.control.holder === 'agent')
      setControl(session, { holder: 'human', reason: '', by: 'person' })
  }

  handBack(id: string): void {
    const session = this.#sessionOf(id)
    if (session) handBack(session)
  }

  /** Gives the page the keyboard, unless something of the app's own lies in its place. */
  focusPage(id: string): void {
    const session = this.#sessionOf(id)
    const { shownId, isUsable } = this.#live.stage
    if (session && shownId === id && isUsable) activeTab(session).focus()
  }

  /** The person keeps the browser, and gives it back when they have finished. */
  answerLogin(id: string, answer: LoginAnswer | null): void {
    const session = this.#sessionOf(id)
    const login = session?.login
    if (!session || !login) return
    session.login = null
    login.respond(answer)
    emitState(session)
  }

  answerDialog(id: string, answer: BrowserDialogAnswer): void {
    const session = this.#sessionOf(id)
    if (!session) return
    markPersonInput(session)
    activeTab(session).answerDialog(answer)
  }

  async navigate(id: string, where: 'back' | 'forward' | 'reload'): Promise<void> {
    const session = this.#sessionOf(id)
    if (!session) return
    markPersonInput(session)
    const tab = activeTab(session)
    if (await tab.mayLeave()) await tab[where]()
  }

  /** An address that the person wrote, which opens the task's browser if need be. An offer does no more than that. */
  async open(id: string, url: string | null, isOffer = false): Promise<void> {
    this.#live.requireAllowed(url)
    this.#live.requireAvailable()
    const session = this.#live.get(id)
    if (!session) this.#live.create(id, url)
    else if (url !== null && !isOffer) {
      markPersonInput(session)
      const tab = activeTab(session)
      if (await tab.mayLeave()) await tab.load(url)
    }
  }

  activateTab(id: string, tabId: string): void {
    const session = this.#sessionOf(id)
    if (session?.tabs.some((tab) => tab.id === tabId)) activate(session, tabId)
  }

  #sessionOf(id: string): TaskSession | undefined {
    const session = this.#live.isAvailable ? this.#live.get(id) : undefined
    if (session) markUsed(session)
    return session
  }

  #shown(): TaskSession | undefined {
    return this.#live.get(this.#live.stage.shownId)
  }

  /** What can't show a page parks it at its last size, so that its layout stays. */
  #takeBounds(bounds: StageBounds): void {
    const { stage } = this.#live
    stage.isUsable = Math.min(bounds.width, bounds.height) >= MIN_VIEW_PX
    if (stage.isUsable) stage.bounds = bounds
  }
}
