/**
 * The one door to the desktop. Screens call `host`; none reads the bridge itself. Every operation
 * also answers in a plain browser page and in a shell older than the page: with a refusal (`ok`
 * false), a neutral value, or what the local server knows.
 */
import { account } from './account'
import { bridge, isDesktop, isWeb } from './bridge'
import { connectors } from './connectors'
import { desktop } from './desktop'
import { inAppBrowser, onInAppBrowserRegistered, supportsInAppBrowser } from './in-app-browser'
import { install } from './install'
import { getApiOrigin, getOAuthRedirectUri, getPlatform, isLocalApiOrigin, isMac } from './origins'
import { mobileShell } from './mobile-shell'
import { server } from './server'
import { settings } from './settings'
import { terminal } from './terminal'
import { updates } from './updates'

export const host = {
  isWeb,
  isDesktop,
  isMobileShell: mobileShell !== null,
  mobileShell,
  codeModeAvailable: bridge.codeModeAvailable === true,
  /** A hosted page previews office files by itself; a shell says whether it guards them. */
  supportsDocumentPreview: isWeb || bridge.supportsDocumentPreview === true,
  /** An older shell, and a hosted page, have all of it. */
  offers: { account: true, connectors: true, updates: true, ...bridge.offers },
  supportsInAppBrowser,
  inAppBrowser,
  onInAppBrowserRegistered,
  getPlatform,
  isMac,
  getApiOrigin,
  isLocalApiOrigin,
  getOAuthRedirectUri,
  ...account,
  ...server,
  ...settings,
  ...install,
  ...desktop,
  ...terminal,
  ...connectors,
  ...updates,
}

export {
  accountSessionSync,
  onVerdileCredentialChanged,
  verdileBrandImages,
  verdileOrgIconUris,
} from './account'
export type { OrganizationSwitch, PendingOwnership } from './account'
export type { VersionInfo } from './desktop'
export type { PushPlugin, PushSupportPlugin, VerdileAuthPlugin } from './mobile-shell'
export { fetchSignedIn, hostFetchJson, unlessAborted } from './fetch'
export { getCodeControlPlaneOrigin, getConsoleOrigin, getIdentityOrigin } from './origins'
export { subscribeConfirmation, type PendingConfirmation } from './restart-confirmation'
export { provideWebModules } from './web-modules'
