/** The agent's browser as a turn tells of it: whose it is, how its view is reached, what it did. */
import { withProtocol } from '../../../../shared/typed-address'
import { isRecord } from '../../../../shared/json'
import { sha256 } from '../digest'
import { parseWebUrl } from '../web-url'
import type { BrowserActionStep, BrowserStep, DisplayMessage, TurnStep } from './types'

// --- Whose browser it is --------------------------------------------------------------------

export const isBrowserStep = (step: TurnStep): step is BrowserStep | BrowserActionStep =>
  step.badge === 'Browser' || step.badge === 'BrowserAction'

export function lastBrowserSessionId(steps: readonly TurnStep[] | undefined): string | null {
  const opened = steps?.findLast(
    (step): step is BrowserStep => step.badge === 'Browser' && Boolean(step.data?.sessionId),
  )
  return opened?.data.sessionId ?? null
}

type Row = Pick<DisplayMessage, 'steps'>

/** The browser that a task used last: in the turn that runs, else in its history. */
export function latestBrowserSessionId(
  messages: readonly Row[],
  current?: Row | null,
): string | null {
  for (const { steps } of [...messages, current ?? {}].toReversed()) {
    const sessionId = lastBrowserSessionId(steps)
    if (sessionId) return sessionId
  }
  return null
}

/** The id under which a task's browser is opened. The agent derives the same one. */
export async function taskBrowserSessionId(taskId: string): Promise<string> {
  return `t-${(await sha256(`:${taskId}`)).slice(0, 24)}`
}

const OFF_TASK_KEY = 'brisel.offTaskBrowserId'

/** The id of the browser that is opened outside any task: the same one after a restart. */
export function offTaskBrowserId(
  makeId: () => string,
  account: string | null = null,
  storage: Pick<Storage, 'getItem' | 'setItem'> = localStorage,
): string {
  const key = account ? `${OFF_TASK_KEY}:${encodeURIComponent(account)}` : OFF_TASK_KEY
  try {
    const stored = storage.getItem(key)
    if (stored && /^[A-Za-z0-9_-]{8,128}$/.test(stored)) return stored
  } catch {
    // Without storage each start has a browser of its own.
  }
  const id = makeId()
  try {
    storage.setItem(key, id)
  } catch {
    // As above.
  }
  return id
}

// --- Addresses ------------------------------------------------------------------------------

const LONGEST_URL = 4096
/** A scheme, unless the colon belongs to a port. */
const SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i
const HOST = /^(?:localhost|[^/?#:]+\.[^/?#:]+|[^/?#:]+(?=:\d))(?::\d+)?(?=[/?#]|$)/i

/** The address that somebody typed, or null when it is none. */
export function normalizeBrowserUrl(typed: string): string | null {
  const text = typed.trim()
  if (text === '' || text.length > LONGEST_URL || /\s/.test(text)) return null
  if (text.includes('://')) return parseWebUrl(text)?.href ?? null
  return !SCHEME.test(text) && HOST.test(text)
    ? (parseWebUrl(withProtocol(text))?.href ?? null)
    : null
}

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

// --- The view -------------------------------------------------------------------------------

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

// --- Many steps as one ----------------------------------------------------------------------

/**
 * Shows all that happened in the browser as one step, in the place of the last.
 * @param follows which steps belong to it, and are shown right after it
 */
export function collapseBrowserSteps(
  steps: readonly TurnStep[],
  { follows = () => false }: { readonly follows?: (step: TurnStep) => boolean } = {},
): readonly TurnStep[] {
  const browserSteps = steps.filter(isBrowserStep)
  const [first] = browserSteps
  const last = browserSteps.at(-1)
  if (!first || !last || first === last) return steps

  const place = steps.lastIndexOf(last)
  const before = steps.slice(0, place).filter((step) => !isBrowserStep(step))
  return [
    ...before.filter((step) => !follows(step)),
    groupOf(browserSteps, first, last),
    ...before.filter(follows),
    ...steps.slice(place + 1),
  ]
}

function groupOf(
  steps: readonly (BrowserStep | BrowserActionStep)[],
  first: TurnStep,
  last: TurnStep,
): BrowserStep {
  const told = steps.findLast(({ badge }) => badge === 'BrowserAction') ?? last
  const isRunning = steps.some(({ status }) => status === 'in_progress')
  const ends = steps.flatMap(({ completedAt }) => completedAt ?? [])
  return {
    id: `browser-group-${first.id}`,
    label: told.label,
    badge: 'Browser',
    icon: 'globe',
    status: isRunning ? 'in_progress' : 'completed',
    startedAt: first.startedAt,
    completedAt: isRunning || ends.length === 0 ? null : Math.max(...ends),
    data: { sessionId: lastBrowserSessionId(steps) },
    output: null,
    result: null,
    ...(told.cellStatus && { cellStatus: told.cellStatus }),
  }
}
