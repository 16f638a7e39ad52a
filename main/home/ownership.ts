import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import type { RendererAccountSession } from '../../shared/ipc-records'
import { isMissing } from '../../node/fs-retry'
import {
  type AccountClaim,
  type ActiveAccount,
  ACCOUNTS_DIR,
  hadPreExistingData,
  knownAccountRoots,
  PRE_EXISTING_DATA_FILE,
  readAccountClaim,
  readActiveAccount,
  recordedIncumbent,
  resolveAccountRoot,
  writeClaim,
} from './account-data'
import {
  assertUsableAsPathSegment,
  isQuarantineName,
  isUsableAsPathSegment,
  makePrivateFolder,
  quarantineName,
  recordText,
} from './claims'
import { CREDENTIAL_ENV_KEYS } from './credential-env-keys'
import { listOrgSegments, ORGS_DIR } from './org-stores'

/**
 * Who gets the data of an install that is older than accounts with roots of their own. The account
 * whose session survived the upgrade takes it; otherwise a person is asked, once for the install.
 * Every failure leans towards giving it to nobody.
 */
const SETTLED_FILE = '.ownership-settled'

const warn = (event: string, ...values: readonly unknown[]) =>
  diagnostic('main.account-data', 'WARNING', event, ...values)

// --- What was there before -------------------------------------------------------------------

/**
 * Writes down once whether the install has data, and whose session it holds. It must run before
 * anything here creates data: nobody can tell afterwards.
 */
export function observePreExistingData(home: string, incumbentId: string | null = null): void {
  const path = join(home, PRE_EXISTING_DATA_FILE)
  if (existsSync(path)) return
  const hadData = rootHoldsUserData(home)
  const incumbent =
    hadData && incumbentId && isUsableAsPathSegment(incumbentId) ? incumbentId : null
  try {
    makePrivateFolder(home)
    writeFileSync(path, recordText({ hadData, incumbent }), { mode: 0o600 })
  } catch (error) {
    warn('account_data_could_not_record_whether_this_install_had_data', error)
  }
}

/** The server makes its folders at its first start, so only what lies in them counts. */
export function rootHoldsUserData(root: string): boolean {
  try {
    return (
      ['brisel.db', 'state.json'].some((name) => isThere(join(root, name))) ||
      envHoldsCredential(join(root, '.env')) ||
      ['data-vault', 'projects', 'files', 'memory', 'skills'].some((name) =>
        holdsEntries(join(root, name)),
      )
    )
  } catch {
    return true
  }
}

/** Unlike the file system's own test, it throws where it cannot tell. */
const isThere = (path: string) => statSync(path, { throwIfNoEntry: false }) !== undefined

function holdsEntries(folder: string): boolean {
  try {
    return readdirSync(folder).length > 0
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}

/** A dotenv alone proves nothing: flags stand there on every install. */
function envHoldsCredential(path: string): boolean {
  try {
    return readFileSync(path, 'utf8')
      .split('\n')
      .some((line) => {
        const [key = '', ...value] = line.split('=')
        return CREDENTIAL_ENV_KEYS.includes(key.trim()) && value.join('=').trim() !== ''
      })
  } catch {
    return false
  }
}

// --- Who takes the default root --------------------------------------------------------------

/** At boot, so that every other path finds the claim in place. Answers whose the root is then. */
export function claimForRecordedIncumbent(home: string): string | null {
  const incumbent = recordedIncumbent(home)
  if (incumbent === null) return null
  const current = readAccountClaim(home)
  if (current.kind === 'claimed') return current.accountId
  if (current.kind === 'unreadable') return null
  const claim = adoptDefaultRootAsIncumbent(home, incumbent)
  if (claim.kind === 'claimed') return claim.accountId
  warn('account_data_could_not_give_the_default_root_to_its_incumbent')
  return null
}

/** For an account that signs in: it gets a root without data, and never takes one from another. */
export function claimDefaultRoot(home: string, accountId: string): AccountClaim {
  const id = accountId.trim()
  if (id === '') return { kind: 'unreadable' }
  const current = readAccountClaim(home)
  return current.kind === 'unclaimed' && hadPreExistingData(home) ? current : writeClaim(home, id)
}

/** For the account that the data belongs to: a person said so, or its session was there first. */
export function adoptDefaultRootAsIncumbent(home: string, accountId: string): AccountClaim {
  const id = accountId.trim()
  if (id === '') return { kind: 'unreadable' }
  assertUsableAsPathSegment(id)
  return writeClaim(home, id)
}

// --- The question ----------------------------------------------------------------------------

export function needsOwnershipDecision(home: string, session: ActiveAccount): boolean {
  return (
    session.kind === 'signed-in' &&
    isUsableAsPathSegment(session.accountId) &&
    !isOwnershipSettled(home) &&
    recordedIncumbent(home) === null &&
    readAccountClaim(home).kind === 'unclaimed' &&
    hadPreExistingData(home)
  )
}

export const isOwnershipSettled = (home: string): boolean => existsSync(join(home, SETTLED_FILE))

/** Makes a refusal final: the next account is not offered what this one did not want. */
export function settleOwnership(home: string): void {
  try {
    makePrivateFolder(home)
    writeFileSync(join(home, SETTLED_FILE), '', { mode: 0o600 })
  } catch (error) {
    warn('account_data_could_not_record_the_ownership_choice', error)
  }
}

/** What the page keys its own storage by, and what it does with storage from before. */
export function rendererAccountSession(
  home: string,
): Pick<RendererAccountSession, 'accountId' | 'legacyState'> {
  const session = readActiveAccount(home)
  const root = resolveAccountRoot(home, session)
  const named = session.kind === 'signed-in' ? session.accountId : null
  return {
    // Without a key of its own, such a session would see the drafts of the account before it.
    accountId: session.kind === 'unresolved' ? root : named,
    legacyState: needsOwnershipDecision(home, session)
      ? 'undecided'
      : root === null
        ? 'keep'
        : 'purge',
  }
}

// --- Quarantine ------------------------------------------------------------------------------

/** Nothing ever leads back to the quarantine of an ended process, so empty ones are removed. */
export function sweepStaleQuarantineRoots(home: string): void {
  const accounts = knownAccountRoots(home).map((name) => [home, ACCOUNTS_DIR, name] as const)
  const roots = [home, ...accounts.map((parts) => join(...parts))]
  const buckets = roots.flatMap((root) =>
    listOrgSegments(root).map((name) => [root, ORGS_DIR, name] as const),
  )
  for (const parts of [...buckets, ...accounts]) reapQuarantineRoot(join(...parts), parts[2])
}

function reapQuarantineRoot(root: string, name: string): void {
  if (!isQuarantineName(name) || name === quarantineName) return
  // What its organisations left is below it and would go with it.
  const stores = listOrgSegments(root).map((org) => join(root, ORGS_DIR, org))
  if ([root, ...stores].some(rootHoldsUserData)) {
    warn('account_data_a_quarantined_session_left_data_behind_at_s', root)
    return
  }
  try {
    rmSync(root, { recursive: true, force: true })
  } catch (error) {
    warn('account_data_could_not_remove_a_stale_quarantine_root', error)
  }
}
