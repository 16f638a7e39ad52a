/**
 * Signs people in to the page that a hosted deployment serves. On the desktop the main process does
 * it, and this module is never loaded.
 */
import { revokeLiveAppPreviews } from '../brisel/api/live-apps'
import { closeLiveApps } from '../brisel/state/artifacts/live-app-closing'
import { endViewerSession } from '../brisel/state/artifacts/viewer-session'
import { settingsSaved } from '../brisel/api/settings'
import { host } from '../platform/host'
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

/** Both only inside the phone app. */
export const mobileSession = mobile?.session
export const mobileShellAdapter = mobile?.adapter
