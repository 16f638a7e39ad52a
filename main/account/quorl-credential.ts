import { diagnostic } from '../../shared/diagnostics'
import { IPC } from '../../shared/ipc-channels'
import { oneAtATime } from '../../shared/queues'
import { authHeader } from '../server/server-auth'
import {
  activeAccountDataRoot,
  getRunningSidecarOrgId,
  getServerOrigin,
  isServerRunning,
} from '../server/server-state'
import { push as tellPage } from '../system/ipc'
import { readActiveAccount, resolveAccountRoot } from '../home/account-data'
import { accountDataRoot, briselHome } from '../home/brisel-home'
import { deleteQuorlApiKey, getQuorlApiKey, setQuorlApiKey } from '../keychain/keychain-service'
import { settleQuorlResumeCredentialGate } from './hosted/quorl-resume-gate'
import { getAccessToken, getRefreshToken, isAccessTokenExpired } from './token-store'

/**
 * The local server pays for hosted models with a credential that it holds in memory alone. This
 * process chooses it and hands it over, after each start and at each change.
 */
const PUSH_TIMEOUT_MS = 10_000
/** Begins every key that the hosted service gives out. */
const HOSTED_KEY_PREFIX = 'vrd-'

const warn = (event: string, detail?: unknown) =>
  diagnostic('main.quorl-credential', 'WARNING', event, detail)

export interface PushOptions {
  /** The credential is another one, not the same session's next: other models may come with it. */
  readonly invalidateCatalog?: boolean
  /** With an empty value: lets the server give back the keys that it made for its turns. */
  readonly revokeToken?: string | null
}

export interface Selection {
  readonly value: string | null
  readonly userSupplied: boolean
  readonly usable: boolean
}

// --- Choosing --------------------------------------------------------------------------------

/** A typed key follows the account as its data does: nobody else's session ever reads it. */
const keyScope = () => resolveAccountRoot(briselHome(), readActiveAccount(briselHome()))

async function readTypedKey(): Promise<string | null> {
  try {
    return await getQuorlApiKey(keyScope())
  } catch (error) {
    warn('quorl_credential_could_not_read_the_stored_key', error)
    return null
  }
}

/** A key that the person typed comes before the session. */
async function select(): Promise<Selection> {
  const key = await readTypedKey()
  if (key) return { value: key, userSupplied: true, usable: true }
  const token = getAccessToken()
  return {
    value: token,
    userSupplied: false,
    usable: token !== null && !isAccessTokenExpired(),
  }
}

/** Such a key works without the identity server. */
export const hasUserSuppliedQuorlCredential = async (): Promise<boolean> =>
  (await select()).userSupplied

// --- Handing over ----------------------------------------------------------------------------

/** One at a time: a slow, older hand-over must not undo a newer one. */
const inTurn = oneAtATime()
/** The page has not heard yet that its models may have changed. */
let isChangeUntold = false
/** Whether the last hand-over that arrived brought one at all. */
let hasCredential = false

/**
 * False also while one starts: whatever answers the port may not be ours yet. One that still serves
 * the account before must not pay with this one's credential.
 */
export const isQuorlCredentialSidecarReachable = (): boolean =>
  isServerRunning() && activeAccountDataRoot() === accountDataRoot()

async function push(
  value: string | null,
  { invalidateCatalog = false, revokeToken = null }: PushOptions = {},
): Promise<boolean> {
  // The first one after none is a change too, though it comes with a mere renewal.
  if (invalidateCatalog || hasCredential !== Boolean(value)) isChangeUntold = true
  if (!(value ? isQuorlCredentialSidecarReachable() : isServerRunning())) return false
  const organization = getRunningSidecarOrgId()
  if (value && !value.startsWith(HOSTED_KEY_PREFIX) && organization === null) {
    warn('quorl_credential_hand_over_without_organization')
  }
  try {
    const response = await fetch(`${getServerOrigin()}/api/v1/runtime-credential/quorl`, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json', ...authHeader() },
      body: JSON.stringify({
        value: value ?? '',
        ...(organization === null ? {} : { organization_id: organization }),
        ...(value || !revokeToken ? {} : { revoke_token: revokeToken }),
      }),
      signal: AbortSignal.timeout(PUSH_TIMEOUT_MS),
    })
    await response.body?.cancel()
    if (!response.ok) return refused(response.status)
  } catch (error) {
    warn('quorl_credential_hand_over_failed', error)
    return false
  }
  hasCredential = Boolean(value)
  if (isChangeUntold) tellPage(IPC.VERDILE_CREDENTIAL_CHANGED)
  isChangeUntold = false
  return true
}

function refused(status: number): false {
  if (status === 404) {
    warn(
      'quorl_credential_the_running_sidecar_has_no_hand_over_route_it_predates_this_build_retrying_after_it',
    )
  } else warn('quorl_credential_hand_over_returned', { status })
  return false
}

export interface HandOver {
  readonly landed: boolean
  /** An empty value can arrive too, and opens nothing. */
  readonly usable: boolean
}

/** Hands over what counts now. It is chosen in its turn, so it cannot be out of date. */
export const syncQuorlCredentialSelection = (options?: PushOptions): Promise<HandOver> =>
  inTurn(async () => {
    const { value, usable } = await select()
    return { landed: await push(value, options), usable }
  })

export const syncQuorlCredential = async (options?: PushOptions): Promise<boolean> =>
  (await syncQuorlCredentialSelection(options)).landed

export async function syncUsableQuorlCredential(options?: PushOptions): Promise<boolean> {
  const { landed, usable } = await syncQuorlCredentialSelection(options)
  return landed && usable
}

/** At the start of the app. True when there was one and it arrived. */
export async function establishQuorlCredential(refresh: () => Promise<unknown>): Promise<boolean> {
  if (getRefreshToken() !== null && isAccessTokenExpired()) await refresh()
  return inTurn(async () => {
    const { value } = await select()
    return value !== null && push(value)
  })
}

// --- A key that the person typed -------------------------------------------------------------

/** Rejects when the key cannot be kept. */
export async function setUserSuppliedQuorlKey(key: string): Promise<boolean> {
  await setQuorlApiKey(keyScope(), key)
  const landed = await inTurn(() => push(key, { invalidateCatalog: true }))
  if (landed) settleQuorlResumeCredentialGate(true)
  return landed
}

async function forgetTypedKey(): Promise<void> {
  try {
    await deleteQuorlApiKey(keyScope())
  } catch (error) {
    warn('quorl_credential_could_not_delete_the_stored_key', error)
  }
}

export async function clearUserSuppliedQuorlKey(): Promise<boolean> {
  await forgetTypedKey()
  const { landed, usable } = await syncQuorlCredentialSelection({ invalidateCatalog: true })
  if (landed && usable) settleQuorlResumeCredentialGate(true)
  return landed
}

/** For a sign-out: the next start must not find a key, nor the running server keep one. */
export async function forgetQuorlCredential(revokeToken: string | null): Promise<void> {
  await forgetTypedKey()
  await inTurn(() => push(null, { invalidateCatalog: true, revokeToken }))
}
