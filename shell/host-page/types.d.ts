/** What the engine's embedded page element offers, as far as the host page uses it. */
interface ControlledFrame extends HTMLElement {
  partition: string
  src: string
  back(): Promise<boolean>
  forward(): Promise<boolean>
  reload(): void
  stop(): void
  canGoBack(): Promise<boolean>
  canGoForward(): Promise<boolean>
  setAudioMuted(muted: boolean): void
  getZoom(): Promise<number>
  setZoom(factor: number): Promise<void>
  clearData(since: { readonly since: number }, types: Record<string, boolean>): Promise<void>
  readonly request: {
    createWebRequestInterceptor(options: {
      readonly urlPatterns: readonly string[]
      readonly blocking: boolean
      readonly includeHeaders?: 'cors'
    }): EventTarget
  }
}

interface WebRequestEvent extends Event {
  readonly request: { readonly url: string; readonly type: string }
}

interface AuthRequiredEvent extends WebRequestEvent {
  readonly response: { readonly auth: { readonly isProxy: boolean; readonly realm?: string } }
  /** A signal that ends lets the site's own answer come. Without one, the browser asks where the promise fails. */
  setCredentials(
    answer: Promise<{ readonly username: string; readonly password: string }>,
    options: { readonly signal: AbortSignal },
  ): void
}

interface ZoomChangeEvent extends Event {
  readonly oldZoomFactor: number
  readonly newZoomFactor: number
}

interface BeforeSendHeadersEvent extends Event {
  /** Zero for the frame that fills the element. */
  readonly frameId: number
  readonly parentFrameId: number
  readonly request: { readonly headers: HeadersInit; readonly type: string }
  setRequestHeaders(headers: Headers): void
}

interface PermissionRequestEvent extends Event {
  readonly permission: string
  readonly request: { readonly url?: string; allow(): void; deny(): void }
}

interface NewWindowEvent extends Event {
  readonly targetUrl: string
  readonly window: { attach(frame: ControlledFrame): void; discard(): void }
}

interface DialogEvent extends Event {
  readonly messageType: string
  readonly messageText: string
  readonly defaultPromptText?: string
  readonly dialog: { ok(text?: string): void; cancel(): void }
}

interface LoadAbortEvent extends Event {
  readonly url: string
  readonly isTopLevel: boolean
  readonly code: number
  readonly reason: string
}

interface ConsoleMessageEvent extends Event {
  readonly message: string
}

/** Sends one event to the main process. */
declare function hostEvent(message: string): void
