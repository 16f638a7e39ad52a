/** Signing in to the hosted service from within the App. */
import { sharedTranslator } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { diagnostic } from '../../../../shared/diagnostics'
import { readable } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { trackKeyProvisioningRefused } from '../../lib/analytics/account'
import { refreshData } from '../data/refresh'
import { openSettings, settingsPlace } from '../settings-dialog'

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

let running: Promise<void> | null = null

/** Leads through the browser. A second press waits with the first. */
export function handleSsoSignIn(): Promise<void> {
  running ??= signIn().finally(() => {
    running = null
  })
  return running
}

async function signIn(): Promise<void> {
  ssoError.set('')
  const answer = await host.verdileLogin().catch((error: unknown) => {
    diagnostic(SCOPE, 'WARNING', 'sso_login_threw', error)
    return { ok: false, reason: undefined } as const
  })
  if (!answer.ok) {
    ssoError.set(readable(answer.reason) || sharedTranslator('library')('connectFailures.signIn'))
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
  await refreshData()
}
