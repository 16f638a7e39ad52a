import type {
  BrowserDialog,
  BrowserDialogAnswer,
  BrowserDownload,
  LoginAnswer,
  StageBounds,
} from '../../shared/ipc-records'
import type { AppWindow, MenuContext, Partition, View } from '../../shell/types'
import type { PageAnswer, StepAim } from '../../shared/browser/page'
import type { StepRequest } from '../../shared/browser/steps'

/** Opens what a right click offers. */
export type ShowMenu = (window: AppWindow, context: MenuContext) => void

/** What the host gives every tab. Each is asked again when it is needed. */
export interface TabContext {
  window(): AppWindow | null
  /** The storage of the account that the browser works for. */
  profile(): Partition
  /** Whose page this is, so that a download finds its task: `Download.view` is this view. */
  register(view: View, hooks: TabHooks): void
}

/** What a task gives each of its tabs. */
export interface TabHooks {
  readonly sessionId: string
  /** What the tab reports is different now, its `dialog` included. */
  changed(): void
  /** The person pressed a key or a button in the page. */
  personInput(): void
  /** Each press and step lets through one: a page could fill the browser with windows. */
  popupAllowed(): boolean
  /** A pop-up that became a tab. */
  adopt(tab: BrowserTab): void
  /** The page closed itself, as the window of a log-in does. */
  closed(tab: BrowserTab): void
  /** A site asks for a name and a password. */
  login(request: LoginRequest): void
  download(entry: BrowserDownload): void
  /** Whether the person took the browser by themselves. */
  personHolds(): boolean
  /** Whether the task has no other tab. */
  isOnlyTab(): boolean
}

export interface LoginRequest {
  readonly host: string
  /** Null cancels. Only the first answer counts. */
  respond(answer: LoginAnswer | null): void
}

export interface Screenshot {
  readonly jpeg: Buffer
  readonly width: number
  readonly height: number
}

/**
 * One page of a task's browser. It is there at once, while its view still opens: all calls wait for that,
 * and until then the address is empty.
 */
export interface BrowserTab {
  /** Empty before anything has loaded, "about:blank" for a blank page. */
  readonly url: string
  readonly title: string
  readonly loading: boolean
  readonly canGoBack: boolean
  readonly canGoForward: boolean
  /** A dialog of the page's own that waits for the person. Until then the page stands still. */
  readonly dialog: BrowserDialog | null
  answerDialog(answer: BrowserDialogAnswer): void

  /**
   * @param from where in the page's text to begin
   * @param asSeen lists also what only looks like a control, and what is in view before all else
   */
  read(maxText: number, from?: number, asSeen?: boolean): Promise<PageAnswer>
  /** Returns at once, and never throws. */
  watchSecrets(): void
  /** What a step would act on. */
  aim(request: StepRequest): Promise<StepAim>
  /** @returns what the agent should know of the step beside the page, or null */
  act(request: StepRequest): Promise<string | null>
  screenshot(annotate: boolean, quality: number): Promise<Screenshot>

  /** Asks a page that wants to be asked before it is left, and then the person. For what they start in the app. */
  mayLeave(): Promise<boolean>
  load(url: string): Promise<void>
  back(): Promise<void>
  forward(): Promise<void>
  reload(): Promise<void>

  /** In the window's own units. */
  show(bounds: StageBounds): void
  /** Out of sight at the same size, where the agent goes on. */
  park(bounds: StageBounds): void
  /** The person's keys go to the page from now on. */
  focus(): void
  /** Ends the step in flight: the person takes over. */
  abortInput(): void
  close(): void
}

export interface TabFactory {
  /** Opens a blank page for null. */
  create(hooks: TabHooks, url: string | null): BrowserTab
}
