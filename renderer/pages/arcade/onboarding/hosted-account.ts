/*
 * Takes a person from the account card to saved hosted settings, by browser sign-in, sign-up, a
 * typed key, or a session that a web page already has. The browser ways meet in `afterHostedAuth`,
 * which may stop for an organization before `finishHostedSetup` writes the settings. Progress
 * lives in the session's `phase` and `view`, and code that has waited reads them again, because
 * the person may have moved on. An account that may not have a key is sent over to the own-key
 * view.
 */
import { needsOrgPick, rankQuorlOrgs } from '../../../../shared/hosted/quorl-orgs'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { trackKeyProvisioningRefused } from '../../../brisel/lib/analytics'
import { HOSTED_API_URL } from '../../../lib/hosted/hosted-links'
import { sharedTranslator } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { failureText } from '../failure-text'
import { toLines } from './provider-choice'
import type { Session } from './session'
import { type BrowserPhase, isBrowserPhase } from './state'

/** @param key only where nobody but the server can hold it */
const hostedLines = ({ url = HOSTED_API_URL, key = '' } = {}): readonly string[] =>
  toLines([
    ['VEKKO_TERMS_CONSENT', 'true'],
    ['VEKKO_QUORL_ENABLED', 'true'],
    ...(key ? ([['VEKKO_QUORL_API_KEY', key]] as const) : []),
    ['VEKKO_QUORL_URL', url],
    ['VEKKO_PLANNING_PROVIDER', HOSTED_PROVIDER],
    ['VEKKO_CODING_PROVIDER', HOSTED_PROVIDER],
  ])

interface SignInAnswer {
  readonly ok: boolean
  readonly reason?: string
}

/** What went wrong in the browser, as the desktop words it. */
function outcomeOf(reason: string): 'timed-out' | 'cancelled' | 'failed' {
  // The words are searched for anywhere in the reason and in any case: "The browser timed out"
  // gives 'timed-out', while "Refused" and an empty reason both give 'failed'.
  if (/timed out/i.test(reason)) return 'timed-out'
  return /cancelled/i.test(reason) ? 'cancelled' : 'failed'
}

/** The road of those who have, or want, an account with the hosted service. */
export function hostedRoad({ state, outside, change, saveOnce, hasSaveBegun }: Session) {
  const text = sharedTranslator('setup')
  const fail = (error: string) => change({ phase: 'error', error })

  /** Null for those who have gone on elsewhere meanwhile: they are not called back. */
  async function throughBrowser(
    phase: BrowserPhase,
    ask: () => Promise<SignInAnswer>,
  ): Promise<SignInAnswer | null> {
    change({ phase, error: '' })
    // A rejected call becomes an ordinary refusal here, so callers have one failure path and need
    // no `try` of their own.
    const answer = await ask().catch((error: unknown) => ({
      ok: false,
      reason: failureText(error),
    }))
    // The phase serves as the ticket. If sign-up starts while sign-in still waits, the phase is
    // 'signup-wait' when the sign-in ends, so that older answer is dropped.
    return state.get().phase === phase ? answer : null
  }

  async function signInHosted(): Promise<void> {
    const answer = await throughBrowser('signin-wait', outside.verdileLogin)
    if (!answer) return
    if (answer.ok) return afterHostedAuth()
    failSignIn(answer.reason)
  }

  function failSignIn(reason = ''): void {
    const reloadKey = outside.isMac() ? 'Cmd+R' : 'Ctrl+R'
    switch (outcomeOf(reason)) {
      case 'timed-out':
        return fail(text('onboarding.errors.signInTimedOut', { reloadKey }))
      case 'cancelled':
        return fail(text('onboarding.errors.signInCancelled'))
      case 'failed':
        return fail(readable(reason, text('onboarding.errors.signInFailed')))
    }
  }

  async function signUpHosted(): Promise<void> {
    const answer = await throughBrowser('signup-wait', outside.verdileSignup)
    if (!answer) return
    const { ok, reason = '' } = answer
    if (ok) return afterHostedAuth()
    switch (outcomeOf(reason)) {
      // Unlike sign-in, a sign-up that times out is no error: it leads to the 'signup-verify'
      // phase, and a cancelled one goes back to the choice without a message.
      case 'timed-out':
        return change({ phase: 'signup-verify' })
      case 'cancelled':
        return change({ phase: 'choose' })
      case 'failed':
        return fail(readable(reason, text('onboarding.errors.signUpFailed')))
    }
  }

  async function afterHostedAuth(): Promise<void> {
    change({ phase: 'validating' })
    const { orgs } = await outside.verdileListOrgs()
    const ranked = rankQuorlOrgs(orgs)
    change({ orgs: ranked })
    // Setup goes on without an id when there is nothing to pick or the platform cannot take a
    // pick. Otherwise it halts in 'pick-org' with the first ranked organization preselected, until
    // `finishHostedSetup` is called with an id.
    if (!needsOrgPick(orgs) || !outside.canPickOrganization()) return finishHostedSetup()
    change({ phase: 'pick-org', pickedOrg: ranked[0]?.id ?? '' })
  }

  /** The desktop may have signed in to another environment than the one this page was built for. */
  const committedUrl = async (): Promise<string | undefined> =>
    (await outside.readSettings())['VEKKO_QUORL_URL'] || undefined

  /** @param organizationId only when the person picked it */
  async function finishHostedSetup(organizationId?: string): Promise<void> {
    // The separate phase for a picked organization keeps the picker in view while the request
    // runs.
    change({ phase: organizationId ? 'join-org' : 'validating' })
    try {
      const answer = await outside.verdileFinalize(
        organizationId,
        organizationId ? true : undefined,
      )
      // Looked at before `ok`, because this refusal is not shown as an error: it opens the own-key
      // view instead.
      if ('upgradeRequired' in answer && answer.upgradeRequired) {
        trackKeyProvisioningRefused('byok_offered')
        // The terms are agreed to, whatever provider it will be.
        await outside.saveSettings('VEKKO_TERMS_CONSENT=true')
        change({ view: 'byok', phase: 'quorl-no-llm' })
      } else if (answer.ok) {
        change({ workingOrg: answer.organization })
        // An undefined URL makes `hostedLines` fall back to `HOSTED_API_URL`.
        await saveOnce(hostedLines({ url: await committedUrl() }))
      } else fail(readable(answer.reason, text('onboarding.errors.quorlSetupFailedRetry')))
    } catch (error) {
      fail(text('onboarding.errors.quorlSetupFailed', { reason: failureText(error) }))
    }
  }

  /** A hosted page cannot sign in for the agent: there a key does. */
  async function connectWithKey(): Promise<void> {
    const key = state.get().cardKey.trim()
    change({ phase: 'validating', error: '' })
    try {
      const valid = await outside.validateProvider('quorl', key, HOSTED_API_URL)
      if (!valid.ok) return fail(readable(valid.error, text('onboarding.errors.invalidKey')))
      const { ok, supported, reason } = await outside.verdileSetUserKey(key)
      // Only a refusal by a platform that can store the key ends here. Where storing is not
      // supported, `ok` is ignored and the key goes into the settings lines below.
      if (supported && !ok)
        return fail(readable(reason, text('onboarding.errors.quorlKeySaveFailed')))
      await saveOnce(hostedLines(supported ? {} : { key }))
    } catch (error) {
      fail(failureText(error))
    }
  }

  /** A visitor who is signed in already needs nothing else. */
  async function signInByItself(): Promise<void> {
    // Goes on only when `orgMode` is exactly false, so `loadDeployment` has to set it before
    // calling this.
    if (!outside.isWeb || state.get().orgMode !== false || hasSaveBegun()) return
    const token = await outside.getAccessToken().catch(() => null)
    // Asked again because the token took time: a save may have begun, or the person may have left
    // for the own-key view.
    if (!token || hasSaveBegun() || state.get().view !== 'quorl') return
    change({ isAutomatic: true })
    await saveOnce(hostedLines())
  }

  async function loadDeployment(): Promise<void> {
    if (!outside.isWeb) return
    const failure = await outside.signInFailure()
    // Null means that no sign-in failed. An empty string is still a failure, and gets the general
    // message.
    if (failure !== null) {
      change({ mustSignIn: true })
      failSignIn(failure)
    }
    // A check that fails counts as neither configured nor in organization mode, so the automatic
    // sign-in is still tried.
    const told = await outside.checkConfigured().catch(() => null)
    change({ isConfigured: Boolean(told?.configured), orgMode: Boolean(told?.orgMode) })
    await signInByItself()
  }

  const cancelBrowser = () => void outside.oauthCancel().catch(() => undefined)

  return {
    loadDeployment,
    signInHosted,
    signUpHosted,
    finishHostedSetup,
    connectWithKey,
    cancelBrowser,
    continueWithoutAccount: () => {
      // The phase must be read before the change below overwrites it. That change also makes
      // `throughBrowser` discard whatever the browser still answers.
      if (isBrowserPhase(state.get().phase)) cancelBrowser()
      change({ view: 'byok', phase: 'quorl-no-llm', cardKey: '', error: '', isSkipped: true })
    },
    backToAccount: () => {
      // Each direction empties the key field of the side being left: `providerKey` here, `cardKey`
      // on the way out.
      change({ view: 'quorl', phase: 'choose', isSkipped: false, error: '', providerKey: '' })
      void signInByItself()
    },
  }
}
