/**
 * Signs people in to the page that a hosted deployment serves. On the desktop the main process does
 * it, and this module is never loaded.
 */
import { revokeLiveAppPreviews } from '../brisel/api/live-apps'
import { closeLiveApps } from '../brisel/state/artifacts/live-app-closing'
import { endViewerSession } from '../brisel/state/artifacts/viewer-session'
import { settingsSaved } from '../brisel/api/settings'
import { host } from '../platform/host'
import { diagnostic } from '../../shared/diagnostics'
import { asRecord } from '../../shared/json'
import { CLIENT_ID, REALM_URL, identityClient, pageAddress } from './client'
import { beginSharedSignOut } from './shared-sign-out'
import { createMobileSession, createMobileShellAdapter } from './mobile-shell'

export { getAccessToken } from './access-token'
export { identityClient } from './client'
export { listWebOrganizations, switchWebOrganization } from './organizations'

/** Running previews would go on without their owner, and what is being saved needs the session. */
const LONGEST_PREPARATION_MS = 3000
const prepareSignOut = () =>
  Promise.race([
    Promise.allSettled([revokeLiveAppPreviews(), endViewerSession(), settingsSaved()]),
    new Promise((resolve) => setTimeout(resolve, LONGEST_PREPARATION_MS)),
  ])

export async function logout(): Promise<void> {
  if (!identityClient.authenticated) return
  closeLiveApps()
  await prepareSignOut()
  beginSharedSignOut()
  await identityClient.logout({ redirectUri: pageAddress() })
}

function openMobileShell() {
  const plugin = host.mobileShell?.VerdileAuth
  const connect = `${REALM_URL}/protocol/openid-connect`
  const session = createMobileSession(plugin, `${connect}/token`, CLIENT_ID)
  // Each renewal ends the life of the token that was kept before.
  const keep = () => {
    const { token = '', refreshToken = '', idToken } = identityClient
    void session.save({ token, refreshToken, ...(idToken && { idToken }) })
  }
  identityClient.onAuthSuccess = keep
  identityClient.onAuthRefreshSuccess = keep
  return {
    session,
    adapter: createMobileShellAdapter(identityClient, {
      plugin,
      callbackScheme: import.meta.env['VITE_MOBILE_CALLBACK_SCHEME'],
      session,
      logoutUrl: `${connect}/logout`,
      beforeLogout: async () =>
        (await import('../brisel/state/push/push')).unregisterMobilePushOnSignOut(),
    }),
  }
}
const mobile = host.isMobileShell ? openMobileShell() : undefined

let failure: string | null = null
/** Why nobody is signed in, where that isn't their own wish. */
export const signInFailure = (): string | null => failure

/** Asks who is there. After a failure the page shows what it has for strangers, and why. */
export async function signInAtStart(): Promise<void> {
  const restored = await mobile?.session.restore()
  try {
    await identityClient.init({
      onLoad: 'login-required',
      pkceMethod: 'S256',
      // It would need cookies of another site, which browsers withhold.
      checkLoginIframe: false,
      ...(mobile && { adapter: mobile.adapter }),
      ...(restored?.kind === 'restored' && restored.session),
    })
  } catch (error) {
    diagnostic('renderer.web.sign-in', 'WARNING', 'sign_in_at_start_failed', error)
    failure = reasonOf(error)
  }
}

function reasonOf(failed: unknown): string {
  // The identity server's own refusal is no exception, but a record with a word for programs.
  if (asRecord(failed)['error'] === 'access_denied') return 'Sign-in was cancelled.'
  // What the browser and the client call a failed request says nothing to people.
  return failed instanceof Error && failed.constructor === Error ? failed.message : ''
}
