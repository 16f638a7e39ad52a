import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { trimmedOrNull } from '../../shared/json'
import {
  assertUsableAsPathSegment,
  type Claim,
  type ClaimFile,
  foldersIn,
  isQuarantineName,
  isUsableAsPathSegment,
  quarantineName,
  readClaim,
  readRecord,
  writeClaimRecord,
  writeRecord,
} from './claims'

/**
 * Inside an account's root each organisation has stores of its own. The one that owns the root uses
 * the root itself, which keeps older data where it is; every other has a folder below it. What
 * cannot be proven goes to an empty bucket: no organisation may see another's data.
 */
export const ORGS_DIR = 'orgs'

const RECORD_FILE = 'active-org.json'
const CLAIM_FILE: ClaimFile<'orgId'> = { name: '.organization', key: 'orgId' }

export type OrgClaim = Claim<'orgId'>

/** Held while the record names an organisation that was left and can be neither changed nor removed. */
let organizationUnresolved = false

export function markOrganizationUnresolvedInMemory(): void {
  organizationUnresolved = true
}

function organizationIn(accountRoot: string, key: 'orgId' | 'signedInTo'): string | null {
  const id = trimmedOrNull(readRecord(join(accountRoot, RECORD_FILE))?.[key])
  return id !== null && isUsableAsPathSegment(id) ? id : null
}

/** The organisation as which the account works, or null. */
export const readActiveOrg = (accountRoot: string): string | null =>
  organizationUnresolved ? null : organizationIn(accountRoot, 'orgId')

/**
 * Records the organisation, or with null that there is none. A caller that switches must see this
 * fail: the server would go on with the stores of the organisation that was left.
 */
export function writeActiveOrgSync(accountRoot: string, orgId: string | null): void {
  const path = join(accountRoot, RECORD_FILE)
  if (orgId === null) {
    rmSync(path, { force: true })
    return
  }
  assertUsableAsPathSegment(orgId)
  writeRecord(path, { orgId })
  organizationUnresolved = false
}

/**
 * Lets a sign-in look for its organisation first: who is in one for a moment must not leave their
 * data there. The root goes on as it is until an organisation is recorded. Should the sign-in never
 * come to its end, the one that its token named first pays and keeps what is made meanwhile. Throws
 * like any record.
 */
export function awaitOrganization(accountRoot: string, signedInTo: string | null): void {
  const isInUse = readActiveOrg(accountRoot) !== null || knownOrgRoots(accountRoot).length > 0
  if (isInUse || readOrgClaim(accountRoot).kind !== 'unclaimed') return
  const noted = signedInOrg(accountRoot)
  const first = noted ?? signedInTo
  if (awaitsOrganization(accountRoot) && first === noted) return
  writeRecord(join(accountRoot, RECORD_FILE), { orgId: null, signedInTo: first })
}

/** A sign-in has not come to its end yet, perhaps since an earlier start. */
export const awaitsOrganization = (accountRoot: string): boolean =>
  readRecord(join(accountRoot, RECORD_FILE))?.['orgId'] === null &&
  readOrgClaim(accountRoot).kind === 'unclaimed'

/** The organisation that counts while a sign-in has not come to its end. */
export const signedInOrg = (accountRoot: string): string | null =>
  awaitsOrganization(accountRoot) ? organizationIn(accountRoot, 'signedInTo') : null

export const readOrgClaim = (accountRoot: string): OrgClaim => readClaim(accountRoot, CLAIM_FILE)

/** Gives the account root's own stores to an organisation, unless another has them. */
export function claimOrgRoot(accountRoot: string, orgId: string): OrgClaim {
  const id = orgId.trim()
  if (!isUsableAsPathSegment(id)) return { kind: 'unreadable' }
  const current = readOrgClaim(accountRoot)
  return current.kind === 'claimed' ? current : writeClaimRecord(accountRoot, CLAIM_FILE, id)
}

/** Buckets included: a server that was left behind may still serve one. */
export const listOrgSegments = (accountRoot: string): readonly string[] =>
  foldersIn(join(accountRoot, ORGS_DIR))

/** Without the buckets, which must not count as a second organisation. */
export const knownOrgRoots = (accountRoot: string): readonly string[] =>
  listOrgSegments(accountRoot).filter((name) => !isQuarantineName(name))

export function orgStoreRoot(accountRoot: string, orgId: string | null): string {
  const folder = storeFolder(accountRoot, orgId)
  return folder === null ? accountRoot : join(accountRoot, ORGS_DIR, folder)
}

/** The folder below "orgs"; null for the account root itself. */
function storeFolder(accountRoot: string, orgId: string | null): string | null {
  if (organizationUnresolved) return quarantineName
  const claim = readOrgClaim(accountRoot)
  const isPartitioned = knownOrgRoots(accountRoot).length > 0
  if (orgId === null) return claim.kind === 'claimed' || isPartitioned ? quarantineName : null
  if (!isUsableAsPathSegment(orgId)) return quarantineName
  switch (claim.kind) {
    case 'claimed':
      return claim.orgId === orgId ? null : orgId
    case 'unclaimed':
      return isPartitioned ? orgId : null
    case 'unreadable':
      return orgId
  }
}

/**
 * What moves the server's stores onto the organisation's. Each variable overrides one default that
 * the server derives from its home; the home itself stays at the account's root.
 */
export function orgStoreEnv(
  accountRoot: string,
  orgId: string | null,
): Readonly<Record<string, string>> {
  const root = orgStoreRoot(accountRoot, orgId)
  if (root === accountRoot) return {}
  return {
    // As the server writes its own default: with the path as it stands.
    DATABASE_URI: `sqlite:///${join(root, 'brisel.db')}`,
    BRISEL_PROJECTS_DIR: join(root, 'projects'),
    BRISEL_FILES_DIR: join(root, 'files'),
    BRISEL_SKILLS_DIR: join(root, 'skills'),
    BRISEL_VAULT_DIR: join(root, 'data-vault'),
    BRISEL_MEMORY_DIR: join(root, 'memory'),
    BRISEL_STREAMS_DIR: join(root, 'streams'),
    BRISEL_CODING_DIR: join(root, 'coding'),
    VEKKO_SKILLS_ROOT_DIR: join(root, 'vekko', 'skills'),
    VEKKO_BRISEL_STATE_DIR: root,
  }
}
