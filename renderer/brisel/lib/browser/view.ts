/** The frame that shows the agent's browser: its address, its connection, its colours. */
import { isRecord } from '../../../../shared/json'
import { parseWebUrl } from '../web-url'

const VIEW_PATH = /^\/browser\/sessions\/([A-Za-z0-9_-]{1,64})\/view$/

/** The session that an address shows. It must be one of this page's own server. */
function viewedSession(url: unknown, origin: string): string | null {
  const view = parseWebUrl(url)
  const isOwn = view?.origin === origin && view.username === '' && view.password === ''
  return isOwn ? (VIEW_PATH.exec(view.pathname)?.[1] ?? null) : null
}

/** The address that a ticket gives to see a browser, if it is for that browser and can be trusted. */
export function browserViewUrl(ticket: unknown, sessionId: string, origin: string): string | null {
  if (!isRecord(ticket)) return null
  const { view_url: url, ticket_expires_at: expiresAt } = ticket
  const isDated = typeof expiresAt === 'number' && Number.isFinite(expiresAt) && expiresAt > 0
  return isDated && typeof url === 'string' && viewedSession(url, origin) === sessionId ? url : null
}

export interface ClosedView {
  readonly mintedAt: number
  readonly now: number
  /** How often in a row it closed right after it was opened. */
  readonly quickCloses: number
  readonly ready: boolean
  readonly closeCode: number
}
export interface ReconnectDecision {
  /** Ask for a new ticket and connect again. */
  readonly remint: boolean
  readonly quickCloses: number
  readonly stop?: 'no-browser-slot' | 'task-cap' | 'keeps-closing'
}

const QUICK_CLOSE_MS = 10_000
const TICKET_REFUSED = 4401

export function browserReconnectDecision(closed: ClosedView): ReconnectDecision {
  const { mintedAt, now, quickCloses, ready, closeCode } = closed
  if (closeCode === 4503) return { remint: false, quickCloses, stop: 'no-browser-slot' }
  if (closeCode === 4429) return { remint: false, quickCloses, stop: 'task-cap' }
  const isOld = now - mintedAt >= QUICK_CLOSE_MS
  if (isOld && ready) return { remint: true, quickCloses: 0 }
  if (isOld && closeCode === TICKET_REFUSED) return { remint: true, quickCloses }
  return quickCloses === 0
    ? { remint: true, quickCloses: 1 }
    : { remint: false, quickCloses: quickCloses + 1, stop: 'keeps-closing' }
}

const THEME_VARIABLES = {
  bg: '--bg',
  panel: '--surface',
  border: '--line',
  text: '--ink',
  muted: '--ink-3',
  accent: '--accent',
  danger: '--danger',
  human: '--ok',
  font: '--font-sans',
  radius: '--r-sm',
} as const

export interface BrowserThemeMessage {
  readonly type: 'browser-theme'
  readonly scheme: 'dark' | 'light'
  readonly vars: Readonly<Partial<Record<keyof typeof THEME_VARIABLES, string>>>
}

/** Tells the frame that shows a browser how the page looks. */
export function browserThemeMessage(
  style: Pick<CSSStyleDeclaration, 'getPropertyValue'>,
  theme: string,
): BrowserThemeMessage {
  const values = Object.entries(THEME_VARIABLES).map(([name, property]) => [
    name,
    style.getPropertyValue(property).trim(),
  ])
  return {
    type: 'browser-theme',
    scheme: theme === 'dark' ? 'dark' : 'light',
    vars: Object.fromEntries(values.filter(([, value]) => value !== '')),
  }
}
