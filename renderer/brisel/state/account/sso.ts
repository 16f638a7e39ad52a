/** Signing in to the hosted service from within the App. */
import { sharedTranslator } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { createLatest } from '../../../lib/latest'
import { diagnostic } from '../../../../shared/diagnostics'
import { readable } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { trackKeyProvisioningRefused } from '../../lib/analytics/account'
import { refreshData } from '../data/refresh'
import { openSettings, settingsPlace } from '../settings-dialog'
import { refreshOrganizations } from './use-organizations'

const SCOPE = 'renderer.brisel.hooks.useSso'

/** Whether somebody is signed in to the hosted service. */
export const isSsoConnected = createStore(false)
/** Why the last attempt failed, for people. */
export const ssoError = createStore('')

async function readConnection(): Promise<void> {
  const token = await host.getAccessToken().catch(() => null)
  isSsoConnected.set(Boolean(token))
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchSso(): () => void {
  void readConnection()
  return endAll([
    // A hosted page tells of no change.
    settingsPlace.subscribe(() => {
      if (settingsPlace.get()) void readConnection()
    }),
    host.onVerdileAuthChanged((state) => {
      isSsoConnected.set(state.authenticated)
      if (state.authenticated) ssoError.set('')
    }),
  ])
}

/** A press that may still be the second half of a double one. */
const SAME_PRESS_MS = 1000
const begin = createLatest()
let begunAt = -SAME_PRESS_MS

/**
 * Leads through the browser. Nobody can tell whether its page is still open there, so that each press
 * opens a fresh one, which ends the wait for the one before.
 */
export async function handleSsoSignIn(): Promise<void> {
  const now = performance.now()
  if (now - begunAt < SAME_PRESS_MS) return
  begunAt = now
  const isLatest = begin()
  ssoError.set('')
  const answer = await host.verdileLogin().catch((error: unknown) => {
    diagnostic(SCOPE, 'WARNING', 'sso_login_threw', error)
    return { ok: false, reason: undefined } as const
  })
  if (!isLatest()) return
  if (!answer.ok) {
    ssoError.set(readable(answer.reason, sharedTranslator('library')('connectFailures.signIn')))
    openSettings('account')
    return
  }
  isSsoConnected.set(true)
  try {
    const finished = await host.verdileFinalize()
    if ('upgradeRequired' in finished && finished.upgradeRequired) {
      trackKeyProvisioningRefused('unhandled')
    }
  } catch (error) {
    const event = 'sso_finalize_failed_after_sign_in_account_is_authenticated'
    diagnostic(SCOPE, 'WARNING', event, error)
  }
  await Promise.all([refreshOrganizations(), refreshData()])
}
