import type { Readable } from 'node:stream'

/**
 * What the main process may ask of the desktop. Nothing outside this folder speaks the browser's
 * own protocol, except through a view's `protocol()`.
 */
export type Json =
  | null
  | boolean
  | number
  | string
  | readonly Json[]
  | { readonly [key: string]: Json | undefined }

/** Takes back a subscription. Calling it twice does nothing more. */
export type Off = () => void

export interface Size {
  readonly width: number
  readonly height: number
}
export interface Point {
  readonly x: number
  readonly y: number
}
export type Bounds = Point & Size

// --- The application -------------------------------------------------------------------------

export interface ShellOptions {
  /** Where the browser keeps its profile. One running app a folder. */
  readonly userData: string
  /** For a picture, pages are drawn as for somebody with a mouse. */
  readonly headless: boolean | 'picture'
  /** Files of the app's own page, served under `http://app.localhost/`. */
  readonly files: FileSource
  /** The port on which pages address the local server. It stays the same while the app runs. */
  readonly apiPort: number
  /** In which windows open. The browser must know it before there is one, or it would be seen to change. */
  readonly windowSize: Size
  /**
   * No page gets to these ports, by any name, nor to these hosts. The domains are closed to what belongs to no view,
   * such as service workers.
   */
  readonly closed?: ClosedPlaces
  /** Lasting partitions that nobody opens again. What they kept is removed. */
  readonly leftPartitions?: readonly string[]
  /** A browser chosen by a setting; otherwise PATH is searched. */
  readonly browser?: string
}

/** Answers one path of the app's own origin, or null where there is no such file. */
export type FileSource = (path: string, query: string) => Promise<ServedFile | null>
export interface ServedFile {
  readonly body: Buffer | string | Readable
  readonly type: string
  readonly headers?: Readonly<Record<string, string>>
}

export interface Shell {
  readonly os: OsServices
  openWindow(options: WindowOptions): Promise<AppWindow>
  partition(name: string, options: { readonly persistent: boolean }): Partition
  /**
   * Every request of a view to `apiPort` passes here before it goes on to `target()`, the port on
   * which the local server really listens. Awaiting holds this request and no other.
   */
  onApiRequest(target: () => number, hook: RequestHook): Off
  /**
   * Whether views can be embedded; known from the first window on. Without them a window shows its main
   * view alone, and the in-app browser is not offered.
   */
  readonly embedsViews: boolean
  /** The browser's own version; known from the first window on. */
  readonly engineVersion: string | null
  onEngineGone(listener: (exitCode: number | null) => void): Off
  quit(): Promise<void>
}

// --- Windows and views -----------------------------------------------------------------------

export interface WindowOptions {
  readonly min?: Size
  readonly title: string
  readonly icon?: string
  /** Shown until the main view has painted. */
  readonly background: string
  readonly main: ViewOptions
}

export interface AppWindow {
  readonly main: View
  readonly closed: boolean
  /** Without a place the view is parked. */
  addView(options: ViewOptions, at: Bounds | null): Promise<View>
  removeView(view: View): Promise<void>
  /** Uncovers the main view. Before this call the window shows its background alone. */
  reveal(): void
  /** How much larger than usual the main view draws: its own units times this are the window's. */
  zoom(): Promise<number>
  minimise(): Promise<void>
  restore(): Promise<void>
  focus(): Promise<void>
  setBounds(bounds: Bounds): Promise<void>
  close(): Promise<void>
  /** Draws a menu above all views. Answers the id of the picked item, or null. */
  popupMenu(items: readonly MenuItem[], at: Point): Promise<string | null>
  setMenuBar(items: readonly MenuItem[]): void
  /**
   * Shows an image, given as an address with its data, as the icon of the app's windows; null brings their
   * own back. Only some desktops have a way for it: elsewhere nothing changes.
   */
  setIcon(image: string | null): Promise<void>
  /**
   * Asks in place of the main view once its process has ended. Answers the id of the choice, or null when
   * the view loads before one is made, and where the window has no means of its own to ask.
   */
  askInPlace(question: Question): Promise<string | null>
  /** The main view's first paint. */
  onPainted(listener: () => void): Off
  /** The language in which the main view writes, at each load and when it changes. */
  onLanguage(listener: (tag: string) => void): Off
  /** False when minimised, true when restored or focused. */
  onVisibility(listener: (visible: boolean) => void): Off
  /** A window whose own page crashed can't be saved: it closes, and all its views with it. */
  onClosed(listener: (hasCrashed: boolean) => void): Off
  /** Answering false keeps the window open. */
  onCloseRequest(listener: () => boolean | Promise<boolean>): Off
}

export interface Question {
  readonly title: string
  readonly text: string
  readonly choices: readonly { readonly id: string; readonly label: string }[]
}

export interface ViewOptions {
  readonly partition: Partition
  readonly startup?: StartupScript
}

/**
 * Runs in the page's own world, in the top frame, before any script of the page. `source` is the
 * body of a function of `bridge`, a `PageBridge`; what it puts on `window` is all that the page sees.
 * `values` is asked again at every load.
 */
export interface StartupScript {
  readonly source: string
  readonly values: () => Json
}

/** What a start-up script gets. It must not hand this object to the page. */
export interface PageBridge {
  readonly values: Json
  readonly platform: string
  request(channel: string, ...args: readonly unknown[]): Promise<unknown>
  subscribe(channel: string, listener: (...args: readonly unknown[]) => void): Off
  /** The path of a file that was picked, dropped or pasted; empty where it has none. */
  pathForFile(file: unknown): string
}

export interface FrameRef {
  readonly view: View
  readonly frameId: string
  readonly isMain: boolean
  readonly url: string
}

/** A key with what is held beside it. */
export interface Chord {
  readonly key: string
  readonly code: string
  readonly ctrl: boolean
  readonly meta: boolean
  readonly alt: boolean
  readonly shift: boolean
}

/** What the window around a view shows of it. */
export interface ViewStatus {
  readonly title: string
  readonly loading: boolean
  readonly canGoBack: boolean
  readonly canGoForward: boolean
}

/**
 * Input that a page can't tell from a person's. The person's own keyboard stays where it is: nothing that
 * they type reaches this view, and nothing sent here another.
 */
export interface ViewInput {
  /** With the parameters that the browser's protocol gives these. */
  send(
    method: 'Input.dispatchMouseEvent' | 'Input.dispatchKeyEvent' | 'Input.insertText',
    params: object,
  ): Promise<void>
  /**
   * Presses and keys are for the page that was there when the input was opened. A frame gets none, wherever a page
   * moves it, unless it, or one around it, was named here last.
   */
  admit(frameId: string): Promise<void>
  /** Whether something came to a frame that it wasn't meant for, and was stopped there. */
  readonly wasRefused: boolean
  /** Whether the page has asked for a file since. It gets none. */
  readonly wantsFile: boolean
  end(): Promise<void>
}

export interface View {
  readonly id: string
  readonly url: string
  readonly gone: boolean
  readonly status: ViewStatus
  onStatus(listener: (status: ViewStatus) => void): Off
  load(url: string): Promise<LoadResult>
  reload(options?: { readonly ignoreCache?: boolean }): Promise<void>
  back(): Promise<void>
  forward(): Promise<void>
  stop(): Promise<void>
  focus(): Promise<void>
  place(bounds: Bounds): void
  /** Behind the main view: out of sight and mute, yet alive, readable and of the size that it had last. */
  park(size?: Size): void
  evaluate<T>(source: string, world?: 'page' | 'isolated'): Promise<T>
  /** The frame that an element shows, which a script answers in the isolated world. Also one that it hides from scripts. */
  frameOf(source: string): Promise<FrameInfo | null>
  /** The view's own protocol session, for reading a page. Keys that it sends go to whichever view has the focus. */
  protocol(): ProtocolSession
  /** For one program at a time: null while another has it. The app's own page has none. */
  openInput(): Promise<ViewInput | null>
  /** The person pressed a key or a button in the page. */
  onPersonInput(listener: () => void): Off
  /** A PNG, or a JPEG of that quality. Scaled to `width` where one is given, whatever the display's density. */
  capture(options?: {
    readonly jpeg?: number
    readonly width?: number
    readonly timeoutMs?: number
  }): Promise<Buffer>
  openDevTools(): Promise<void>
  /** One handler a channel. What it throws reaches the caller as a rejection with that message. */
  handle(channel: string, handler: (from: FrameRef, ...args: readonly Json[]) => unknown): Off
  /** Ignored when the page is gone. */
  push(channel: string, ...args: readonly unknown[]): void
  setRules(rules: ViewRules): void
  onLoaded(listener: (url: string) => void): Off
  onFailed(listener: (failure: LoadFailure) => void): Off
  onNavigated(listener: (to: { readonly url: string; readonly sameDocument: boolean }) => void): Off
  /** The page's process ended. `load` and `reload` revive the view. */
  onGone(listener: (why: { readonly reason: string; readonly exitCode: number }) => void): Off
  onResponsive(listener: (responsive: boolean) => void): Off
  /** A pop-up that the rules let become a view of its own. */
  onAdopted(listener: (view: View) => void): Off
  /** Frames below the main one, as they appear. */
  onFrame(listener: (frame: FrameInfo) => void): Off
  /** All that are there, the main one first. */
  frames(): readonly FrameInfo[]
  /** The page closed itself. The view stays until it is removed. */
  onClosed(listener: () => void): Off
}

export interface FrameInfo {
  readonly frameId: string
  readonly parentId: string | null
  readonly name: string
  readonly url: string
}

export type LoadResult =
  /** Cut off: the connection broke before all of the page was there. */
  { readonly ok: true; readonly isCutOff?: true } | ({ readonly ok: false } & LoadFailure)
export interface LoadFailure {
  /** Numeric as browsers number them: -3 is an aborted load. */
  readonly code: number
  readonly text: string
  readonly url: string
  readonly isMainFrame: boolean
}

export interface Navigation {
  readonly url: string
  readonly frame: FrameInfo
  readonly isMainFrame: boolean
  /** The frame whose script or link asked for it, where the browser tells. */
  readonly initiatorFrameId: string | null
}

type Verdict = 'allow' | 'deny' | 'block'

export interface ViewRules {
  /** Denied, the page stays as it was; blocked, the browser says in its place that it may not be opened. */
  navigate?(navigation: Navigation): Verdict | Promise<Verdict>
  /** Scripts open windows by themselves, too. The app's page can adopt none. */
  popup?(url: string, isByPerson: boolean): 'deny' | 'adopt'
  permission?(
    name: string,
    request: { readonly origin: string; readonly isMainFrame: boolean },
  ): boolean
  dialog?(dialog: PageDialog): Promise<DialogAnswer>
  login?(challenge: LoginChallenge): Credentials | null | Promise<Credentials | null>
  /** A shortcut of the window, pressed in this view. Answering true keeps it from the menu. */
  shortcut?(chord: Chord): boolean
  /** A right click. The browser's own menu never opens. */
  contextMenu?(context: MenuContext): void
}

export interface PageDialog {
  readonly kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload'
  readonly message: string
  readonly defaultText: string
}
export type DialogAnswer = { readonly accept: boolean; readonly text?: string }
export interface LoginChallenge {
  readonly url: string
  readonly realm: string
  readonly isProxy: boolean
}
export interface Credentials {
  readonly username: string
  readonly password: string
}

export interface ProtocolSession {
  send<T = unknown>(method: string, params?: object): Promise<T>
  on(event: string, listener: (params: never) => void): Off
  detach(): Promise<void>
}

// --- Menus -----------------------------------------------------------------------------------

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'zoomIn'
  | 'zoomOut'
  | 'resetZoom'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'quit'
  /** These three exist on a Mac alone. */
  | 'hide'
  | 'hideOthers'
  | 'unhide'

export type MenuItem =
  | { readonly kind: 'separator' }
  | {
      readonly kind: 'item'
      readonly id?: string
      readonly label: string
      readonly role?: MenuRole
      readonly accelerator?: string
      readonly enabled?: boolean
      /** Its keys work, but no menu shows it. */
      readonly hidden?: boolean
      readonly click?: () => void
    }
  | { readonly kind: 'submenu'; readonly label: string; readonly items: readonly MenuItem[] }

export interface MenuContext {
  readonly at: Point
  readonly editable: boolean
  readonly selection: string
  readonly linkUrl: string | null
  readonly can: { readonly cut: boolean; readonly copy: boolean; readonly paste: boolean }
}

// --- Sessions and requests -------------------------------------------------------------------

/** Where no page of a partition may go, by whatever way. */
export interface ClosedPlaces {
  /** Ports of this machine. */
  readonly ports: readonly number[]
  /** Domains with all names below them, but for those that stay open. */
  readonly domains: readonly { readonly name: string; readonly open: readonly string[] }[]
  /** Names, in lower case, beside the link-local addresses: clouds tell their secrets there. */
  readonly hosts: readonly string[]
}

export interface Partition {
  readonly name: string
  /**
   * Closes these places to the partition's views, from now on. It costs each request of theirs about a
   * millisecond. What belongs to no view knows only what was closed when the app started.
   */
  close(places: ClosedPlaces): void
  cookies(): Promise<readonly Cookie[]>
  clear(what: readonly ('cookies' | 'cache' | 'storage')[]): Promise<void>
  onDownload(listener: (download: Download) => void): Off
}

export interface Cookie {
  readonly name: string
  readonly value: string
  readonly domain: string
  readonly path: string
  readonly expires: number
  readonly secure: boolean
  readonly httpOnly: boolean
}

export interface Download {
  readonly url: string
  readonly view: View | null
  readonly suggestedName: string
  saveTo(path: string): void
  pause(): void
  resume(): void
  cancel(): void
  onProgress(
    listener: (state: { readonly received: number; readonly total: number | null }) => void,
  ): Off
  /** Where the file lies now, if it was saved. */
  onDone(listener: (state: 'completed' | 'cancelled' | 'failed', path: string | null) => void): Off
}

export interface ApiRequest {
  readonly method: string
  readonly url: URL
  /** Null for a program that is not one of the app's views. */
  readonly view: View | null
  /** Whether the view's own page asks, and no frame within it. */
  readonly isMainFrame: boolean
  readonly headers: Headers
}
export type RequestHook = (request: ApiRequest) => Promise<{ readonly headers: Headers } | 'cancel'>

// --- The operating system --------------------------------------------------------------------

export interface OsServices {
  readonly secrets: SecretStore
  readonly power: PowerMonitor
  /** Rejects when nothing could be started. The caller has judged the address. */
  openExternal(url: string): Promise<void>
  /** Empty text on success, else what went wrong. */
  openPath(path: string): Promise<string>
  showInFolder(path: string): Promise<void>
  pickFolder(options: { readonly title?: string; readonly start?: string }): Promise<string | null>
  /** A modal message that needs no window of the app. */
  showError(title: string, text: string): Promise<void>
  /** The same for what is no fault. */
  showInformation(title: string, text: string): Promise<void>
  notify(options: {
    readonly title: string
    readonly body: string
    readonly onClick?: () => void
  }): void
  /** The system's own certificate authorities, as PEM texts. */
  rootCertificates(): Promise<readonly string[]>
}

/** Small secrets in the system's keychain. `available` is false where there is none: never plain text. */
export interface SecretStore {
  available(): Promise<boolean>
  get(service: string, account: string): Promise<string | null>
  set(service: string, account: string, secret: string): Promise<void>
  remove(service: string, account: string): Promise<boolean>
  list(service: string): Promise<readonly { readonly account: string; readonly secret: string }[]>
  /** Encrypts with a key that lives in the keychain. */
  encrypt(text: string): Promise<Buffer>
  decrypt(data: Buffer): Promise<string>
}

export interface PowerMonitor {
  onSuspend(listener: () => void): Off
  onResume(listener: () => void): Off
  onBattery(): boolean
  onBatteryChange(listener: (onBattery: boolean) => void): Off
  /** Keeps the machine from sleeping until the answer is called, or until the system ends it. */
  keepAwake(onLost: () => void): Off
}
