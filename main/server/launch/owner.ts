import { createHmac, randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { accountOwnerToken, knownAccountRoots } from '../../home/account-data'
import { briselHome } from '../../home/brisel-home'
import { makePrivateFolder } from '../../home/claims'
import { listOrgSegments } from '../../home/org-stores'
import { replaceFileSync } from '../../../node/write-file-atomic'
import { isCopiedHome } from './last-server'
import { currentStores, orgSegment, type Stores } from './stores'

/**
 * The loopback ports are shared by everyone on the machine. A server that was started with one of
 * our owner tokens is ours; any other belongs to another person, or to another of our homes.
 */
let cached: { readonly home: string; readonly secret: string } | null = null

function readOrCreateSecret(home: string): string {
  const path = join(home, '.server_owner')
  try {
    const stored = isCopiedHome() ? '' : readFileSync(path, 'utf8').trim()
    // Whatever else stands there would reach the server's environment, and might keep it from starting.
    if (/^[0-9a-f]{32}$/.test(stored)) return stored
  } catch {
    // Absent or unreadable: a new one takes its place.
  }
  const secret = randomBytes(16).toString('hex')
  try {
    makePrivateFolder(home)
    replaceFileSync(path, `${secret}\n`)
  } catch {
    // It serves this process all the same.
  }
  return secret
}

export function serverOwnerSecret(): string {
  const home = briselHome()
  if (cached?.home !== home) cached = { home, secret: readOrCreateSecret(home) }
  return cached.secret
}

export function serverOwnerToken(accountId: string | null, segment: string | null): string {
  const account = accountOwnerToken(serverOwnerSecret(), accountId)
  return segment === null ? account : createHmac('sha256', account).update(segment).digest('hex')
}

export const ownerTokenFor = (stores: Stores): string =>
  serverOwnerToken(stores.accountRoot, orgSegment(stores))

export const currentOwnerToken = (): string => ownerTokenFor(currentStores())

/** Whether a token is that of any account and organisation of this home. */
export function isOwnerTokenOurs(owner: string): boolean {
  const home = briselHome()
  const roots: readonly (readonly [string | null, string])[] = [
    [null, home],
    ...knownAccountRoots(home).map((id) => [id, join(home, 'accounts', id)] as const),
  ]
  return roots.some(([account, root]) =>
    [null, ...listOrgSegments(root)].some(
      (segment) => serverOwnerToken(account, segment) === owner,
    ),
  )
}
