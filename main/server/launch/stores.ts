import { basename } from 'node:path'
import {
  accountDataHome,
  readActiveAccount,
  resolveAccountRoot,
  sidecarEnvForSession,
} from '../../home/account-data'
import { briselHome } from '../../home/brisel-home'
import { orgStoreEnv, orgStoreRoot, readActiveOrg } from '../../home/org-stores'

/** Where a server keeps its data: the account's root, and in it the organisation's stores. */
export interface Stores {
  /** Null for the default root. */
  readonly accountRoot: string | null
  readonly accountDataRoot: string
  readonly storeRoot: string
  /** The organisation that pays for turns on these stores. */
  readonly orgId: string | null
}

/** Read from the disk at every call: a sign-in or a switch moves them at any moment. */
export function currentStores(session = readActiveAccount(briselHome())): Stores {
  const home = briselHome()
  const accountDataRoot = accountDataHome(home, session)
  const orgId = readActiveOrg(accountDataRoot)
  return {
    accountRoot: resolveAccountRoot(home, session),
    accountDataRoot,
    storeRoot: orgStoreRoot(accountDataRoot, orgId),
    orgId,
  }
}

/** The current stores with what points a server at them, both from one reading of the session. */
export function storesToServe(): {
  readonly stores: Stores
  readonly environment: Readonly<Record<string, string>>
} {
  const session = readActiveAccount(briselHome())
  const stores = currentStores(session)
  return {
    stores,
    environment: {
      ...sidecarEnvForSession(briselHome(), session),
      ...orgStoreEnv(stores.accountDataRoot, stores.orgId),
    },
  }
}

/** The organisation's folder below the account's, or null for the one that owns the account root. */
export const orgSegment = ({ accountDataRoot, storeRoot }: Stores): string | null =>
  storeRoot === accountDataRoot ? null : basename(storeRoot)

export const sameStores = (a: Stores, b: Stores): boolean =>
  a.accountRoot === b.accountRoot && a.storeRoot === b.storeRoot
