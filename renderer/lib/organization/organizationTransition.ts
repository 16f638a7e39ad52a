import { diagnostic } from '../../../shared/diagnostics'
import {
  PAGE_EPOCH,
  TRANSITION_KEY,
  epochOf,
  noteTransition,
  readTransition,
  removeTransition,
  writeTransition,
  type TransitionRecord,
} from './organization-epoch'
import { takeReloadBudget } from '../page/reload-budget'
import { clearTenantState } from './tenant-state'

/**
 * Changes the active organisation of a hosted page in all its tabs at once. A change is announced
 * first; until it is finished or cancelled no tab gives out a token, so nothing is sent for an
 * organisation that is about to change. After it, tabs of the old one forget its data and reload.
 */
const SCOPE = 'renderer.brisel.lib.organizationTransition'
const LOCK = 'vekko.organizationTransition.lock'
const LOCK_WAIT_MS = 10_000
/** A tab can die in the middle of a change: the others wait this long for it. */
const PENDING_MS = 25_000

const RELOAD_REQUIRED = 'Organization change requires reload'
const IN_PROGRESS = 'Organization change is in progress'
const ANOTHER_IN_PROGRESS = 'Another organization transition is in progress'

let pageEpoch = PAGE_EPOCH
/** The change that this page itself announced. */
let ownTransition: string | null = null
let pendingTimer: ReturnType<typeof setTimeout> | undefined
let reloadAnswer: boolean | null = null

/** Ends an announced change whose tab has died, once its time is over. */
function watchPending(record: TransitionRecord | null): void {
  clearTimeout(pendingTimer)
  if (record?.phase !== 'pending') return
  const expire = () => {
    const now = readTransition()
    if (now?.phase === 'pending' && now.id === record.id) completeOrganizationTransition(record.id)
  }
  pendingTimer = setTimeout(expire, Math.max(0, record.startedAt + PENDING_MS - Date.now()))
}

/** Null when another tab holds the lock. */
function acquireTransitionLock(): Promise<(() => void) | null> {
  const locks: LockManager | undefined = navigator.locks
  if (!locks) return Promise.reject(new Error('Exclusive browser locks are unavailable'))
  return new Promise((resolve, reject) => {
    let tooLate = false
    const timer = setTimeout(() => {
      tooLate = true
      reject(new Error('Organization transition lock timed out'))
    }, LOCK_WAIT_MS)
    const granted = (lock: Lock | null): Promise<void> | undefined => {
      clearTimeout(timer)
      if (lock && !tooLate) return new Promise((release) => resolve(release))
      resolve(null)
      return undefined
    }
    locks.request(LOCK, { mode: 'exclusive', ifAvailable: true }, granted).catch((error) => {
      clearTimeout(timer)
      reject(error)
    })
  })
}

/** Announces a change. The identity server is asked only after it. Answers with the change's id. */
export async function beginOrganizationTransition(subject: unknown): Promise<string> {
  const release = await acquireTransitionLock()
  if (!release) throw new Error(ANOTHER_IN_PROGRESS)
  try {
    return announce(typeof subject === 'string' ? subject : null)
  } finally {
    release()
  }
}

function announce(subject: string | null): string {
  const current = readTransition()
  if (current?.phase === 'pending') throw new Error(ANOTHER_IN_PROGRESS)
  if (current && current.id !== pageEpoch) {
    requestOrganizationReload({ transitionId: current.id })
    throw new Error('An organization transition requires reload')
  }
  const id = crypto.randomUUID()
  const record: TransitionRecord = {
    version: 1,
    id,
    phase: 'pending',
    subject,
    startedAt: Date.now(),
    previousReload: current,
  }
  if (!writeTransition(record)) {
    noteTransition(null)
    throw new Error('Organization transition storage is unavailable')
  }
  ownTransition = id
  watchPending(record)
  return id
}

/** Ends a change for good: every tab of an older organisation reloads, this one at once. */
export function completeOrganizationTransition(transitionId: string): void {
  const id = finish(transitionId)
  requestOrganizationReload({ transitionId: id })
}

function finish(transitionId: string): string {
  const current = readTransition()
  const id = current?.id ?? transitionId
  const subject = current?.subject ?? null
  writeTransition({ version: 1, id, phase: 'reload', subject, startedAt: Date.now() })
  clearTimeout(pendingTimer)
  if (ownTransition === id) ownTransition = null
  return id
}

/** Takes back an announced change that came to nothing. */
export function cancelOrganizationTransition(transitionId: string): void {
  if (ownTransition === transitionId) ownTransition = null
  const current = readTransition()
  if (current?.phase !== 'pending' || current.id !== transitionId) return
  clearTimeout(pendingTimer)
  if (current.previousReload) writeTransition(current.previousReload)
  else removeTransition()
}

/** Throws while this page must not give out a token. */
export function assertOrganizationReady(): void {
  if (reloadAnswer !== null) throw new Error(RELOAD_REQUIRED)
  const record = readTransition()
  if (!record) return
  if (reloadIfOutdated(record)) throw new Error(RELOAD_REQUIRED)
  if (record.phase !== 'pending') return
  if (Date.now() - record.startedAt >= PENDING_MS) {
    completeOrganizationTransition(record.id)
    throw new Error(RELOAD_REQUIRED)
  }
  watchPending(record)
  throw new Error(IN_PROGRESS)
}

function reloadIfOutdated(record: TransitionRecord | null): boolean {
  const epoch = epochOf(record)
  if (!record || epoch === pageEpoch) return false
  requestOrganizationReload({ transitionId: epoch })
  return true
}

export interface ReloadRequest {
  readonly transitionId?: string | null
  /** Off where nothing of another organisation can be in this page. */
  readonly clearTenantState?: boolean
}

/** Reloads the page, once. False when it stays: then it gives out no token any more. */
export function requestOrganizationReload(request: ReloadRequest = {}): boolean {
  if (reloadAnswer !== null) return reloadAnswer
  reloadAnswer = false
  if (request.transitionId) pageEpoch = request.transitionId
  if (request.clearTenantState ?? true) clearTenantState()
  if (takeReloadBudget()) {
    reloadAnswer = true
    window.location.reload()
  } else {
    const event = 'organization_too_many_reloads_in_a_row_staying_put_and_refusing_tokens'
    diagnostic(SCOPE, 'WARNING', event)
  }
  return reloadAnswer
}

function catchUp(record: TransitionRecord | null): void {
  watchPending(record)
  reloadIfOutdated(record)
}

/** Follows the changes of other tabs, for as long as the page lives. */
export function watchOrganizationTransition(): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === TRANSITION_KEY) catchUp(noteTransition(newValue))
  })
  window.addEventListener('pageshow', () => catchUp(readTransition()))
  window.addEventListener('pagehide', () => {
    // A page that leaves in the middle of its own change cannot tell how it ended.
    if (!ownTransition) return
    finish(ownTransition)
    clearTenantState()
  })
  catchUp(readTransition())
}
