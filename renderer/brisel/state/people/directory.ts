/** All people of the organisation, as far as the hosted service lists them. */
import { useEffect } from 'react'
import { changerOf, useStore } from '../../../lib/store'
import { fetchVerdileDirectory, fetchVerdilePeopleByEmails, type Directory } from '../../api/hub'
import type { HubFailure, Person } from '../../lib/sharing/directory'
import type { LoadState } from './teams'
import { createTenantStore, tenantGeneration } from './tenant'

export interface PeopleDirectory {
  readonly status: LoadState
  readonly people: readonly Person[]
  /** There are more people than the list holds. */
  readonly truncated: boolean
  /**
   * In milliseconds. A refresh that fails leaves it as it was, so an old list stays stale.
   */
  readonly loadedAt: number
  readonly refreshing: boolean
  readonly failure: HubFailure | null
  /** Whose an address is that was looked up. Null where it is nobody's here. */
  readonly addresses: ReadonlyMap<string, Person | null>
  /** Addresses that the service calls none. */
  readonly malformed: ReadonlySet<string>
  readonly lookingUp: boolean
  readonly lookupFailure: HubFailure | null
}

const INITIAL: PeopleDirectory = {
  status: 'idle',
  people: [],
  truncated: false,
  loadedAt: 0,
  refreshing: false,
  failure: null,
  addresses: new Map(),
  malformed: new Set(),
  lookingUp: false,
  lookupFailure: null,
}
const directory = createTenantStore(INITIAL)
const change = changerOf(directory)

export const directoryNow = directory.get

/**
 * A directory that was never loaded does not count as idle here: whoever waits then goes on
 * waiting until a load has ended.
 */
const isIdle = ({ status, refreshing, lookingUp }: PeopleDirectory): boolean =>
  (status === 'ready' || status === 'error') && !refreshing && !lookingUp

/** Resolves as soon as nothing is being asked, whatever came of it. */
export const whenDirectoryIdle = (): Promise<void> =>
  new Promise((resolve) => {
    if (isIdle(directory.get())) return resolve()
    const end = directory.subscribe(() => {
      if (!isIdle(directory.get())) return
      end()
      resolve()
    })
  })

/**
 * The comparison is strict: a list is still fresh at 60,000 ms and stale at 60,001.
 */
const STALE_AFTER_MS = 60_000

export const isStale = ({ status, loadedAt }: PeopleDirectory): boolean =>
  status === 'ready' && Date.now() - loadedAt > STALE_AFTER_MS

/**
 * Shared by the first load and the refresh, which differ only in what a failure does: the first
 * ends in `error`, the second stays `ready` and keeps the list it had.
 */
async function read(failed: (failure: HubFailure) => Partial<PeopleDirectory>): Promise<void> {
  const asked = tenantGeneration()
  const answer: Directory = await fetchVerdileDirectory()
  // The tenant changed while the answer was on its way, so it belongs to another one and must not
  // be written.
  if (asked !== tenantGeneration()) return
  const { reachable, people, truncated, failure } = answer
  if (reachable) {
    // Starting from INITIAL also forgets the addresses looked up so far and any earlier failure,
    // so they are asked for again against the new list.
    directory.set({ ...INITIAL, status: 'ready', people, truncated, loadedAt: Date.now() })
  } else {
    change(failed(failure ?? 'verdile_unreachable'))
  }
}

async function load(): Promise<void> {
  const { status } = directory.get()
  if (status === 'loading' || status === 'ready') return
  tenantGeneration()
  directory.set({ ...INITIAL, status: 'loading' })
  await read((failure) => ({ status: 'error', failure }))
}

export async function refreshDirectory(): Promise<void> {
  const { status, refreshing } = directory.get()
  if (status !== 'ready' || refreshing) return
  change({ refreshing: true })
  await read((failure) => ({ refreshing: false, failure }))
}

export const retryDirectory = (): void => {
  if (directory.get().status === 'error') void load()
}

/** @param emails in small letters */
export async function lookUpDirectoryEmails(emails: readonly string[]): Promise<void> {
  const { status, lookingUp, addresses, malformed } = directory.get()
  // Asks with `has`, because a stored null is an answer too: nobody here has that address. With b
  // known, [a, a, b] leaves [a].
  const unknown = [...new Set(emails)].filter(
    (email) => !addresses.has(email) && !malformed.has(email),
  )
  if (status !== 'ready' || lookingUp || unknown.length === 0) return
  const asked = tenantGeneration()
  change({ lookingUp: true })
  const answer = await fetchVerdilePeopleByEmails(unknown)
  if (asked !== tenantGeneration()) return
  const { invalid, unanswered, people, failure } = answer
  // Of a, b and c, with b invalid and c unanswered, only a is answered and gets its person or
  // null. b goes to `malformed`; c is noted nowhere, so a later call may ask for it again.
  const answered = unknown.filter(
    (email) => !invalid.includes(email) && !unanswered.includes(email),
  )
  const found = (email: string) => people.find((person) => person.email === email) ?? null
  // Read again after the wait, since a refresh may have replaced the maps meanwhile and the older
  // copies would bring back what it dropped.
  const now = directory.get()
  change({
    lookingUp: false,
    addresses: new Map([
      ...now.addresses,
      ...answered.map((email) => [email, found(email)] as const),
    ]),
    malformed: new Set([...now.malformed, ...invalid]),
    lookupFailure: unanswered.length > 0 ? (failure ?? 'verdile_unreachable') : null,
  })
}

export function usePeopleDirectory(enabled: boolean): PeopleDirectory {
  useEffect(() => {
    const { status, failure } = directory.get()
    // After a refusal, opening the view again asks anew. Other errors wait for `retryDirectory`; a
    // list that is `ready` is left alone by `load` in either case.
    const mayAsk = status === 'idle' || failure === 'verdile_refused'
    if (enabled && mayAsk) void load()
  }, [enabled])
  return useStore(directory)
}
