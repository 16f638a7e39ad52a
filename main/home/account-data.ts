import { createHmac } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { trimmedOrNull } from '../../shared/json'
import { diagnostic } from '../../shared/diagnostics'
import {
  assertUsableAsPathSegment,
  type Claim,
  type ClaimFile,
  foldersIn,
  isQuarantineName,
  isUsableAsPathSegment,
  QUARANTINE_PREFIX,
  quarantineName,
  readClaim,
  readRecord,
  writeClaimRecord,
  writeRecord,
} from './claims'

/**
 * Which data root the current session uses. One account owns the home itself, where older installs
 * keep their data; every other has a folder below it. Whatever cannot be proven leads away from
 * the home, to an empty quarantine root. Every call reads the disk again.
 */
export const ACCOUNTS_DIR = 'accounts'

const RECORD_FILE = 'active-account.json'
const CLAIM_FILE: ClaimFile<'accountId'> = { name: '.account', key: 'accountId' }
/** Whether the install had data before accounts had roots of their own, and whose session it held. */
export const PRE_EXISTING_DATA_FILE = '.pre-existing-data'

export type AccountClaim = Claim<'accountId'>

/** Who is signed in, as far as the disk can tell. */
export type ActiveAccount =
  | { readonly kind: 'signed-in'; readonly accountId: string }
  | { readonly kind: 'signed-out'; readonly lastAccountId: string | null }
  /** Signed in, but nobody can say as whom. */
  | { readonly kind: 'unresolved' }
  | { readonly kind: 'unknown' }

/** Stands in for the record while the disk cannot be made to say "unresolved". */
let sessionUnresolved = false

export function markSessionUnresolvedInMemory(): void {
  sessionUnresolved = true
}

export function clearInMemorySessionQuarantine(): void {
  sessionUnresolved = false
}

export function readActiveAccount(home: string): ActiveAccount {
  if (sessionUnresolved) return { kind: 'unresolved' }
  const record = readRecord(join(home, RECORD_FILE))
  if (!record) return { kind: 'unknown' }
  if (record['unresolved'] === true) return { kind: 'unresolved' }
  if (record['accountId'] === null) {
    return { kind: 'signed-out', lastAccountId: trimmedOrNull(record['lastAccountId']) }
  }
  const accountId = trimmedOrNull(record['accountId'])
  return accountId === null ? { kind: 'unknown' } : { kind: 'signed-in', accountId }
}

/** Records a sign-in, or with null a sign-out. Throws and keeps the old record where that fails. */
export function writeActiveAccountSync(home: string, accountId: string | null): void {
  writeRecord(join(home, RECORD_FILE), recordFor(home, accountId))
}

function recordFor(home: string, accountId: string | null): object {
  if (accountId !== null) {
    const id = accountId.trim()
    assertUsableAsPathSegment(id)
    return { accountId: id, lastAccountId: id }
  }
  const current = readActiveAccount(home)
  // Signing out does not make a session nameable.
  if (current.kind === 'unresolved') return { unresolved: true }
  // The caller has dropped its tokens by now, so the record itself must remember who it was.
  return { accountId: null, lastAccountId: accountNamed(current) }
}

/** The account that a reading names, also after its sign-out. */
function accountNamed(session: ActiveAccount): string | null {
  if (session.kind === 'signed-in') return session.accountId
  return session.kind === 'signed-out' ? session.lastAccountId : null
}

export function markActiveAccountUnresolved(home: string): void {
  writeRecord(join(home, RECORD_FILE), { unresolved: true })
}

export function clearActiveAccountRecord(home: string): void {
  rmSync(join(home, RECORD_FILE), { force: true })
}

// --- The default root's owner ----------------------------------------------------------------

export const readAccountClaim = (home: string): AccountClaim => readClaim(home, CLAIM_FILE)

/** Never replaces a claim: answers whose it is afterwards. */
export const writeClaim = (home: string, accountId: string): AccountClaim =>
  writeClaimRecord(home, CLAIM_FILE, accountId)

/** The account whose session was there before accounts had roots of their own. */
export function recordedIncumbent(home: string): string | null {
  const incumbent = readRecord(join(home, PRE_EXISTING_DATA_FILE))?.['incumbent']
  return typeof incumbent === 'string' && isUsableAsPathSegment(incumbent) ? incumbent : null
}

/** A missing or broken record counts as data: nobody can vouch for the root. */
export function hadPreExistingData(home: string): boolean {
  return readRecord(join(home, PRE_EXISTING_DATA_FILE))?.['hadData'] !== false
}

// --- Resolution ------------------------------------------------------------------------------

export const knownAccountRoots = (home: string): readonly string[] =>
  foldersIn(join(home, ACCOUNTS_DIR))

/** The folder of the session's data below "accounts"; null for the default root. Writes nothing. */
export function resolveAccountRoot(home: string, session: ActiveAccount): string | null {
  if (session.kind === 'unresolved') return quarantineName
  const claim = readAccountClaim(home)
  const account = accountNamed(session)
  if (account === null) return mayUseRootUnnamed(home, claim) ? null : quarantineName
  if (!isUsableAsPathSegment(account)) return quarantineName
  switch (claim.kind) {
    case 'claimed':
      return claim.accountId === account ? null : account
    case 'unclaimed':
      return hadPreExistingData(home) ? account : null
    case 'unreadable':
      return account
  }
}

/** Whether a session without a name may have the default root. */
function mayUseRootUnnamed(home: string, claim: AccountClaim): boolean {
  // The first start after an upgrade may be offline: its owner is known from before.
  if (claim.kind === 'claimed') return claim.accountId === recordedIncumbent(home)
  if (claim.kind === 'unreadable') return false
  return !hadPreExistingData(home) || knownAccountRoots(home).every(isQuarantineName)
}

export function accountDataHome(home: string, session: ActiveAccount): string {
  const root = resolveAccountRoot(home, session)
  return root === null ? home : join(home, ACCOUNTS_DIR, root)
}

/** What moves the local server onto the session's root. All its stores follow this one variable. */
export function sidecarEnvForSession(
  home: string,
  session: ActiveAccount,
): Readonly<Record<string, string>> {
  const root = accountDataHome(home, session)
  if (root === home) return {}
  if (root.includes(QUARANTINE_PREFIX)) {
    diagnostic(
      'main.account-data',
      'WARNING',
      'account_data_cannot_vouch_for_this_machine_s_data_for_the_current_session_starting_on_an_empty_root_',
    )
  }
  return { BRISEL_HOME: root }
}

/** What the account's server publishes of itself. The default root keeps the token it always had. */
export function accountOwnerToken(secret: string, accountId: string | null): string {
  return accountId ? createHmac('sha256', secret).update(accountId).digest('hex') : secret
}
