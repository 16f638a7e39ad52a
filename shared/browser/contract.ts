/**
 * What the agent's client and the browser agree on. A hosted browser answers by the same rules, so these
 * limits are fixed: raise `BROWSER_HOST_API` with any change of shape.
 */
export const BROWSER_HOST_API = 1

/** Each refusal that the agent can get, and its HTTP status. */
export const BRIDGE_ERROR_STATUS = {
  bad_request: 400,
  unauthorized: 401,
  forbidden: 403,
  password_field: 403,
  person_only: 403,
  not_found: 404,
  tab_not_found: 404,
  too_large: 413,
  too_many_saved_tabs: 409,
  human_in_control: 409,
  stale_element: 409,
  page_blocked: 409,
  page_busy: 409,
  internal: 500,
  browser_unavailable: 503,
  at_capacity: 503,
} as const
export type BridgeErrorCode = keyof typeof BRIDGE_ERROR_STATUS

/** The one refusal of every layer of the browser. The agent reads the message as it stands. */
export class BridgeError extends Error {
  override readonly name = 'BridgeError'
  readonly code: BridgeErrorCode

  constructor(code: BridgeErrorCode, message: string) {
    super(message)
    this.code = code
  }

  get status(): number {
    return BRIDGE_ERROR_STATUS[this.code]
  }

  body(): { readonly error: BridgeErrorCode; readonly message: string } {
    return { error: this.code, message: this.message }
  }
}

/** Begins the refusal of whoever meets a page's own dialog. What that says follows in quotes. */
export const DIALOG_OPEN = 'a dialog of the page is open, which only the person can answer: '

export const SESSION_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/
export const PROJECT_PATTERN = /^[\w-]{1,64}$/
export const BRIDGE_URL_PATTERN = /^http:\/\/127\.0\.0\.1:\d{1,5}$/
/** 32 random bytes in base64url. */
export const BRIDGE_TOKEN_PATTERN = /^[A-Za-z0-9_-]{43}$/

export const MAX_SAVED_TABS_PER_PROJECT = 100
/** Wider pictures are scaled down to this, and points in them scaled up by the same factor. */
export const MAX_SCREENSHOT_WIDTH = 1024
export const MAX_WAIT_MS = 30_000
export const MAX_CONTROL_REASON = 300

/** How long the agent's client waits for one answer. */
export const VEKKO_REQUEST_TIMEOUT_MS = 45_000
/**
 * How long a step may run, beyond the wait that it asks for. Longer than a page may load (30 s), and short
 * enough that the refusal, or the page read after the step (10 s), still reaches the client.
 */
export const STEP_TIMEOUT_MS = 33_000

/**
 * The browser holds people's sign-ins, so it wants an engine that still gets security fixes. Raise it as engines
 * leave support: a few releases below the one that the tests run on.
 */
export const MIN_IN_APP_BROWSER_SHELL_MAJOR = 152

export function shellHostsInAppBrowser(version: string | null): boolean {
  const major = /^(\d+)\./.exec(version ?? '')?.[1]
  return major !== undefined && Number(major) >= MIN_IN_APP_BROWSER_SHELL_MAJOR
}

export const bridgeUrl = (port: number): string => `http://127.0.0.1:${port}`

const MAX_ADDRESS = 8192

/**
 * The address as a browser writes it, if the browser may open it. Hosts of the person's own network are
 * fine: reaching them is a reason to browse from here.
 */
export function navigableUrl(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > MAX_ADDRESS || !URL.canParse(value)) return null
  const url = new URL(value)
  return url.protocol === 'http:' || url.protocol === 'https:' ? url.href : null
}
