/** How the last test of a provider's key went, and what that means for people. */
import { isRecord, isText, type JsonRecord, textOf, textOrNull } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { sharedTranslator } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'

/** What the tests said, by type of provider. */
export interface ProviderTestMaps {
  /**
   * Read defensively, hence unknown: a map that is no record has no entries, and an outcome other
   * than 'ok' or 'fail' counts as 'untested'.
   */
  readonly providerStatus?: unknown
  readonly providerStatusDetails?: unknown
  /** Null for a type whose failure has no reason that the server knows. */
  readonly providerStatusReasons?: unknown
}

/**
 * A fact left out has a meaning: initialTestDone counts as true, the other three as false.
 */
export interface ProviderStatusFacts {
  readonly configured?: boolean
  readonly isSignedIn?: boolean
  /** A save is being tested. */
  readonly testInProgress?: boolean
  readonly initialTestDone?: boolean
}

export interface ProviderStatus {
  readonly shown: 'ok' | 'fail' | 'untested' | 'testing'
  /** Once nothing is being tested any more. */
  readonly settled: 'ok' | 'fail' | 'untested'
  /**
   * Signing in to the hosted service counts as being set up, so this is false there even without a
   * key.
   */
  readonly unconfigured: boolean
  readonly checking: boolean
  readonly detail: string
  /** Undefined: the server did not say. */
  readonly reason: JsonRecord | null | undefined
}

const entryOf = (map: unknown, type: string): unknown => (isRecord(map) ? map[type] : undefined)

export function providerStatusOf(
  type: string,
  maps: ProviderTestMaps,
  facts: ProviderStatusFacts,
): ProviderStatus {
  const { configured = false, isSignedIn = false, initialTestDone = true } = facts
  const stored = entryOf(maps.providerStatus, type)
  const raw = stored === 'ok' || stored === 'fail' ? stored : 'untested'
  // Whoever is signed in needs no key there.
  const isOpen = type === HOSTED_PROVIDER && isSignedIn
  // Signing in outranks a stored failure. Without a configuration the stored outcome is ignored,
  // so a leftover 'fail' shows as 'untested'.
  const settled = isOpen ? 'ok' : configured ? raw : 'untested'
  const isTested = facts.testInProgress === true || !initialTestDone
  // Only a failure gives way to 'testing'. A stored 'ok' stays in sight while a new save is
  // tested, and a type without an outcome stays 'untested'.
  const checking = configured && raw === 'fail' && isTested
  // Three cases stay apart below: undefined where there is no entry, the record itself, and null
  // for anything else. billingNoticeFor guesses from the words for undefined alone, so folding
  // null into undefined would bring up money notices that the server did not give.
  const reason = entryOf(maps.providerStatusReasons, type)
  return {
    settled,
    checking,
    shown: checking ? 'testing' : settled,
    unconfigured: !configured && !isOpen,
    detail: textOf(entryOf(maps.providerStatusDetails, type)),
    reason: reason === undefined ? undefined : isRecord(reason) ? reason : null,
  }
}

// --- In words --------------------------------------------------------------------------------

const REASON_TEXTS = {
  wallet_empty: 'row.walletEmpty',
  window_allowance_exhausted: 'row.walletEmpty',
  included_allowance_exhausted: 'row.allowanceExhausted',
  rori_vaz_daily_spend_fuse_exceeded: 'row.dovaZezIvirud',
  budget_exceeded: 'row.budgetExceeded',
  rate_limited: 'probe.rateLimited',
  policy_unavailable: 'probe.policyUnavailable',
} as const

/**
 * A code added to REASON_TEXTS joins this union, and NOTICE_KINDS then does not compile until it
 * has a kind for it.
 */
type ReasonCode = keyof typeof REASON_TEXTS

const codeOf = (reason: JsonRecord): ReasonCode | null => {
  const code = textOf(reason['code'])
  // Own keys only: a code such as 'toString' is inherited by the object and would pass an `in`
  // check, after which the lookups would yield no text.
  return Object.hasOwn(REASON_TEXTS, code) ? (code as ReasonCode) : null
}

/** Phones speak of no money. */
const UNSAID_ON_PHONES: ReadonlySet<ReasonCode | null> = new Set<ReasonCode | null>([
  'wallet_empty',
  'window_allowance_exhausted',
  'included_allowance_exhausted',
  'budget_exceeded',
  'policy_unavailable',
])

/** Why a test failed. Empty where nobody said why. */
export function providerErrorText(detail: string, reason?: JsonRecord | null): string {
  const t = sharedTranslator('projects')
  const code = reason ? codeOf(reason) : null
  // This has to come before the texts by code, or a phone would show them. A null code is not in
  // the set, so a failure without a known reason goes on to be explained by its detail.
  if (host.isMobileShell && UNSAID_ON_PHONES.has(code)) {
    return sharedTranslator('settings')('providers.unavailable')
  }
  // A known code outranks the detail: 'HTTP 429' with the code rate_limited is explained by the
  // code, and the status is not looked at.
  if (code) return t(`messages.providerStatus.${REASON_TEXTS[code]}`)
  if (detail === 'missing API key') return t('messages.providerStatus.missingApiKey')
  if (detail === 'missing base URL') return t('messages.providerStatus.missingBaseUrl')
  // The status may stand anywhere in the detail: 'HTTP 401: bad key' gives '401'. It is tried
  // before the patterns below, so a detail that fits both is explained by its status.
  const status = /HTTP (\d{3})/.exec(detail)?.[1]
  if (status) return httpErrorText(status)
  // The names of connection and time-out errors count only at the start of the detail, whereas
  // 'certificate' further down counts anywhere in it.
  if (/^Connect(?:Error|Timeout)/.test(detail)) return t('messages.providerStatus.connectError')
  if (/^(?:ReadTimeout|TimeoutException)/.test(detail)) return t('messages.providerStatus.timeout')
  if (/^SSLError|certificate/.test(detail)) return t('messages.providerStatus.tls')
  // What fits no pattern is shown in its own words, so 'Out of paper' stays as it is and an empty
  // detail stays empty.
  return readable(detail)
}

function httpErrorText(code: string): string {
  const t = sharedTranslator('projects')
  switch (code) {
    case '401':
      return t('messages.providerStatus.http.unauthorized')
    case '403':
      return t('messages.providerStatus.http.forbidden')
    case '404':
      return t('messages.providerStatus.http.notFound')
    case '429':
      return t('messages.providerStatus.http.rateLimited')
    default:
      // The caller passes exactly three digits, so the number is never NaN. 502 reads as
      // unreachable and 418 as rejected, each with its code in the sentence.
      return Number(code) >= 500
        ? t('messages.providerStatus.http.unreachable', { code })
        : t('messages.providerStatus.http.rejected', { code })
  }
}

// --- Money -----------------------------------------------------------------------------------

const NOTICE_KINDS = {
  wallet_empty: 'no_credits',
  window_allowance_exhausted: 'no_credits',
  included_allowance_exhausted: 'allowance_used',
  rori_vaz_daily_spend_fuse_exceeded: 'paused',
  budget_exceeded: 'budget_reached',
  rate_limited: 'slow_down',
  policy_unavailable: 'billing_unavailable',
} as const satisfies Readonly<Record<ReasonCode, string>>

export interface BillingNotice {
  readonly kind: (typeof NOTICE_KINDS)[ReasonCode]
  readonly resetsAt: string | null
}

/** What the hosted service's refusal has to do with money, if it has. */
export function billingNoticeFor(
  reason: JsonRecord | null | undefined,
  detail: string,
): BillingNotice | null {
  // Once there is a reason, the detail no longer counts: a code that codeOf does not know gives
  // null, even where the detail speaks of a quota.
  if (reason) {
    const code = codeOf(reason)
    return code && { kind: NOTICE_KINDS[code], resetsAt: textOrNull(reason['resetAt']) }
  }
  // The guess is for servers that sent no reason at all. Null means that a reason was looked for
  // and not known, so it must not lead to a guess.
  const sounds = reason === undefined && isText(detail) && /402|429|credit|quota/i.test(detail)
  return sounds ? { kind: 'no_credits', resetsAt: null } : null
}
