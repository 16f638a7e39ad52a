import Keycloak from 'keycloak-js'
import { IDENTITY_BASE_URL } from '../lib/hosted/hosted-links'
import { takeReloadBudget } from '../lib/page/reload-budget'
import { host } from '../platform/host'

const REALM = 'tasmery'

export const CLIENT_ID = host.isMobileShell ? 'brisel-mobile' : 'public-client'

export const REALM_URL = `${IDENTITY_BASE_URL.replace(/\/$/, '')}/realms/${REALM}`

/** Where a sign-in or sign-out comes back to. */
export const pageAddress = (): string => {
  const { origin, pathname } = window.location
  return origin + pathname
}

/** The page's one client of the identity server. */
export const identityClient = new Keycloak({
  url: IDENTITY_BASE_URL,
  realm: REALM,
  clientId: CLIENT_ID,
})

identityClient.onAuthError = () => {
  void identityClient.clearToken()
  // A server that refuses every sign-in would otherwise send the page round for ever.
  if (!host.isMobileShell && takeReloadBudget()) {
    void identityClient.login({ redirectUri: pageAddress() })
  }
}
