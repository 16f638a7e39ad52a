import { diagnostic } from '../../shared/diagnostics'
import { endsWithin, registerQuitFlush, registerQuitHold } from '../system/quit-flush'
import { describeFetchError } from '../../node/fetch-error'
import {
  cancelCredentialHandoffRetry,
  scheduleCredentialHandoffRetry,
} from './hosted/credential-retry'
import { exchangeRefreshToken, type RefreshAnswer, type Tokens } from './hosted/identity-server'
import { createSchedule } from './hosted/refresh-schedule'
import {
  beginSigningOut,
  callOffRenewals,
  endSigningOut,
  type RenewalMoment,
  takeMoment,
  whileMoving,
} from './hosted/renewal-moment'
import {
  hasUserSuppliedQuorlCredential,
  isQuorlCredentialSidecarReachable,
  syncUsableQuorlCredential,
} from './quorl-credential'
import {
  beginQuorlResumeCredentialGate,
  settleQuorlResumeCredentialGate,
} from './hosted/quorl-resume-gate'
import {
  clearTokens,
  flushTokenStore,
  getAccessToken,
  getRefreshToken,
  getTokenStoreVersion,
  isAccessTokenExpired,
  saveTokens,
} from './token-store'

/**
 * Keeps the hosted session fresh. Only a plain refusal of the session ends it; whatever else goes
 * wrong keeps it and is tried again.
 */
export type RefreshOutcome =
  /** "handoff_pending": the session is fresh, and only the local server does not know yet. */
  | { readonly status: 'ok' | 'handoff_pending'; readonly token: string }
  /** "superseded": a sign-in or sign-out came in between, and counts. */
  | {
      readonly status: 'superseded' | 'invalid_grant' | 'transient' | 'no_refresh_token'
      readonly token: null
    }

const EXPIRY_BUFFER_MS = 60_000
const SHORTEST_DELAY_MS = 10_000
const REVOKE_TOKEN_TIMEOUT_MS = 5000
/** A start must not wait for an identity server that hangs. What it sends later is handed over then. */
const STARTED_SERVER_WAIT_MS = 5000

const warn = (event: string, detail?: unknown) =>
  diagnostic('main.quorl-auth', 'WARNING', event, detail)
const without = (status: Exclude<RefreshOutcome['status'], 'ok' | 'handoff_pending'>) =>
  ({ status, token: null }) as const

let exchange: Promise<RefreshOutcome> | null = null

// --- When ------------------------------------------------------------------------------------

const schedule = createSchedule(() => void refreshTokensOnly())

/** Plans the next renewal for shortly before the token ends. */
export function scheduleRefresh(lifetimeS: number): void {
  schedule.plan(Math.max(lifetimeS * 1000 - EXPIRY_BUFFER_MS, SHORTEST_DELAY_MS))
}

export function cancelScheduledRefresh(): void {
  schedule.clear()
  callOffRenewals()
  cancelCredentialHandoffRetry()
}

registerQuitHold(schedule.hold)
// The store's own flush may have passed before this token arrived.
registerQuitFlush(async () => {
  if (!exchange) return
  await exchange.catch(() => {})
  await flushTokenStore()
})

// --- Renewing --------------------------------------------------------------------------------

/** A second exchange of one refresh token could end the session, so all callers share one. */
export function refreshTokensOnly(): Promise<RefreshOutcome> {
  exchange ??= renew().finally(() => {
    exchange = null
  })
  return exchange
}

async function renew(): Promise<RefreshOutcome> {
  const start = takeMoment()
  const sent = getRefreshToken()
  if (!sent) {
    settleQuorlResumeCredentialGate(false)
    return without('no_refresh_token')
  }
  const version = getTokenStoreVersion()
  const answer = await exchangeRefreshToken(sent)
  if (getTokenStoreVersion() !== version) {
    if (!start.isOver() && !start.isSigningOut) void settleResumeGateFromSelectedCredential()
    return without('superseded')
  }
  if (answer.kind === 'tokens') {
    const { accessToken, lifetimeS, refreshToken } = answer.tokens
    // On another device the person may work as another organisation by now. The page and the server
    // here go on with the data of this one, until it is changed here or the app starts again.
    const staysInOrganization = !start.isMoving && isQuorlCredentialSidecarReachable()
    // Also for a sign-out that began meanwhile: it ends the session with the newest token.
    saveTokens(accessToken, lifetimeS, refreshToken || sent, { staysInOrganization })
    return start.isOver() ? without('superseded') : handOver(answer.tokens, start)
  }
  return start.isOver() ? without('superseded') : judgeFailure(answer, start)
}

function judgeFailure(
  answer: Exclude<RefreshAnswer, { readonly kind: 'tokens' }>,
  { isSigningOut }: RenewalMoment,
): RefreshOutcome {
  switch (answer.kind) {
    case 'ended':
      warn('quorl_auth_refresh_token_rejected_invalid_grant_clearing_session')
      clearTokens()
      cancelScheduledRefresh()
      if (!isSigningOut) void settleResumeGateFromSelectedCredential(true)
      return without('invalid_grant')
    case 'refused':
      warn('quorl_auth_token_refresh_failed_transiently_http_keeping_tokens', {
        status: answer.status,
      })
      break
    case 'no-token':
      warn('quorl_auth_token_refresh_returned_no_access_token_keeping_session')
      break
    case 'unreachable':
      warn(
        'quorl_auth_token_refresh_unreachable_keeping_tokens_will_retry',
        describeFetchError(answer.error),
      )
  }
  if (!isSigningOut) schedule.planRetry()
  return without('transient')
}

async function handOver(
  { accessToken: token, lifetimeS }: Tokens,
  start: RenewalMoment,
): Promise<RefreshOutcome> {
  if (start.isSigningOut) return { status: 'ok', token }
  if (start.isMoving) {
    scheduleRefresh(lifetimeS)
    return { status: 'handoff_pending', token }
  }
  const version = getTokenStoreVersion()
  const hasArrived = await syncUsableQuorlCredential()
  if (start.isOver()) return without('superseded')
  if (getTokenStoreVersion() !== version) {
    await settleResumeGateFromSelectedCredential()
    return without('superseded')
  }
  scheduleRefresh(lifetimeS)
  if (hasArrived) {
    cancelCredentialHandoffRetry()
    settleQuorlResumeCredentialGate(true)
    return { status: 'ok', token }
  }
  // A server that is not there yet gets it when it starts.
  if (isQuorlCredentialSidecarReachable()) {
    warn('quorl_auth_fresh_credential_was_not_handed_to_the_sidecar_retrying_hand_over')
    scheduleCredentialHandoffRetry()
  }
  return { status: 'handoff_pending', token }
}

/** Hands over what counts now, and lets held turns go or fail by what came of it. */
async function settleResumeGateFromSelectedCredential(invalidateCatalog = false): Promise<void> {
  const started = takeMoment()
  const isReady = await syncUsableQuorlCredential({ invalidateCatalog })
  if (!started.isOver()) settleQuorlResumeCredentialGate(isReady)
}

// --- For whoever needs a token ---------------------------------------------------------------

export async function freshAccessToken(): Promise<string | null> {
  if (getRefreshToken() === null || hasLiveToken()) return getAccessToken()
  return (await refreshTokensOnly()).token ?? getAccessToken()
}

const hasLiveToken = () => getAccessToken() !== null && !isAccessTokenExpired()

/** For a sign-out, which an identity server that hangs must not hold up. */
export async function getRevokeToken(timeoutMs = REVOKE_TOKEN_TIMEOUT_MS): Promise<string | null> {
  // A renewal under way replaces the refresh token with which the sign-out ends the session.
  if (!exchange && (getRefreshToken() === null || hasLiveToken())) return getAccessToken()
  let timer: NodeJS.Timeout | undefined
  const tooLate = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, null)
  })
  const outcome = await Promise.race([refreshTokensOnly(), tooLate])
  clearTimeout(timer)
  return outcome?.token ?? getAccessToken()
}

// --- After a start, after a sleep ------------------------------------------------------------

/** A server forgets its credential when it stops. True when a usable one arrived. */
export async function handOffQuorlCredentialToStartedSidecar(): Promise<boolean> {
  if (getRefreshToken() !== null && isAccessTokenExpired()) {
    await endsWithin(refreshTokensOnly(), STARTED_SERVER_WAIT_MS)
  }
  const isReady = await syncUsableQuorlCredential({ invalidateCatalog: true })
  if (isReady) {
    cancelCredentialHandoffRetry()
    settleQuorlResumeCredentialGate(true)
  }
  return isReady
}

/** Null when the credential outlived the machine's sleep. */
export function refreshQuorlCredentialAfterResume(): Promise<RefreshOutcome | null> | null {
  if (getRefreshToken() === null || !isAccessTokenExpired()) {
    // A timer stands still while the machine sleeps, and the token does not.
    schedule.hold()()
    return null
  }
  // At once, before a turn can leave with what expired in the sleep.
  beginQuorlResumeCredentialGate()
  return renewAfterResume().catch((error: unknown) => {
    warn('quorl_auth_resume_refresh_failed_before_it_could_settle_the_gate', error)
    settleQuorlResumeCredentialGate(false)
    return null
  })
}

async function renewAfterResume(): Promise<RefreshOutcome> {
  const started = takeMoment()
  const isIndependent = await hasUserSuppliedQuorlCredential()
  if (started.isOver()) return without('superseded')
  if (isIndependent) settleQuorlResumeCredentialGate(true)
  // One from before the sleep lost its connection there, and its deadline stood still.
  await exchange?.catch(() => {})
  return started.isOver() ? without('superseded') : refreshTokensOnly()
}

// --- Fences ----------------------------------------------------------------------------------

/** While a sign-out goes on, a renewed token is kept but handed to nobody. */
export function beginQuorlCredentialSignOut(): void {
  beginSigningOut()
  cancelScheduledRefresh()
  settleQuorlResumeCredentialGate(false)
}

export const endQuorlCredentialSignOut = endSigningOut

/**
 * Gets a token that names the organisation just switched to. The server must not have it before it
 * serves that organisation's data, or one would pay for the other.
 */
export async function refreshAfterOrgSwitch(): Promise<string | null> {
  // One under way cannot name the new organisation.
  while (exchange) await exchange.catch(() => {})
  return (await whileMoving(refreshTokensOnly)).token
}
