/** Whether there is a browser for this person and their agent to share. */
import { diagnostic } from '../../../../shared/diagnostics'
import type { JsonRecord } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { endAll } from '../../../lib/end-all'
import { createLatest } from '../../../lib/latest'
import { onEvent } from '../../../lib/page/on-event'
import { createStore, type Readable } from '../../../lib/store'
import { host } from '../../../platform/host'
import { fetchBrowseStatus } from '../../api/browse'
import { ApiError } from '../../api/core'
import { roleProvider } from '../../lib/settings/provider-roles'
import { settings } from '../data/settings'
import { health } from '../store/server'

const ANSWERS_WITHIN_MS = 20_000
/** What a server says that knows no browser. */
const UNAVAILABLE = { enabled: true, available: false, status: 'unavailable' }

interface BrowseAnswer {
  /** The last that was told. */
  readonly record: JsonRecord | null
  readonly hasFailed: boolean
}
export const browseStatus = createStore<BrowseAnswer>({ record: null, hasFailed: false })

async function readBrowseStatus(): Promise<JsonRecord> {
  try {
    return await fetchBrowseStatus({ timeoutMs: ANSWERS_WITHIN_MS })
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return UNAVAILABLE
    throw error
  }
}

const RETRY_MS = [5000, 15_000, 60_000]

const latest = createLatest()
let isAsking = false
let failures = 0
let retry: ReturnType<typeof setTimeout> | undefined

export async function askBrowseStatus(): Promise<void> {
  const isLatest = latest()
  isAsking = true
  clearTimeout(retry)
  const record = await readBrowseStatus().catch(() => null)
  if (!isLatest()) return
  isAsking = false
  if (record) {
    failures = 0
    browseStatus.set({ record, hasFailed: false })
    return
  }
  browseStatus.set({ record: browseStatus.get().record, hasFailed: true })
  retry = setTimeout(() => void askBrowseStatus(), RETRY_MS[Math.min(failures, 2)])
  failures += 1
}

/** Each of these may change what the server answers. */
const reasonsToAsk = (): string => {
  const { planningProvider, tavikDecisionsEnabled, decisionModelUrl, decisionModelApiKey } =
    settings.get()
  return JSON.stringify([
    health.get().status,
    planningProvider,
    tavikDecisionsEnabled,
    decisionModelUrl,
    decisionModelApiKey,
  ])
}

/** Tells the desktop that the page shows the browser, and follows whether it is offered. */
export function watchBrowserOffer(): () => void {
  if (!host.isWeb && !host.supportsInAppBrowser) return () => {}
  let reasons = reasonsToAsk()
  const ask = () => void askBrowseStatus()
  const askIfChanged = () => {
    const now = reasonsToAsk()
    if (now !== reasons) ask()
    reasons = now
  }
  const askWhenIdle = () => {
    if (!isAsking && !document.hidden) ask()
  }
  host.inAppBrowser.ready().catch((error: unknown) => {
    diagnostic('renderer.app', 'WARNING', 'in_app_browser_ready_failed', error)
  })
  ask()
  return endAll([
    // The server can offer the browser only once it has heard of it.
    host.onInAppBrowserRegistered(ask),
    settings.subscribe(askIfChanged),
    health.subscribe(askIfChanged),
    onEvent(window, 'focus', askWhenIdle),
    onEvent(document, 'visibilitychange', askWhenIdle),
    () => clearTimeout(retry),
  ])
}

function isOffered(): boolean {
  const { record, hasFailed } = browseStatus.get()
  const hasPlace = host.supportsInAppBrowser || host.isWeb
  const isForProvider = !host.isWeb || roleProvider(settings.get(), 'planning') === HOSTED_PROVIDER
  const isAvailable = record
    ? record['available'] === true && record['decisions_model'] !== null
    : hasFailed
  return hasPlace && isForProvider && isAvailable && settings.get()['browserEnabled'] === true
}

/** The person may switch it off for a task, and open it by themselves. */
export const browserOffered: Readable<boolean> = {
  get: isOffered,
  subscribe: (changed) => endAll([browseStatus.subscribe(changed), settings.subscribe(changed)]),
}
