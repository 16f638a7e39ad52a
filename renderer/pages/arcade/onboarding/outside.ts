/*
 * Puts the platform host and the calls that read models and sync settings into one object, which
 * the flow takes as a parameter and a test can replace.
 */
import { fetchRecommendedModels } from '../../../brisel/api/settings'
import { syncModelSettings, syncProviderSettings } from '../../../lib/sync-settings'
import { host } from '../../../platform/host'

/** All that the first run asks of the desktop and the local server. */
export const realOutside = {
  ...host,
  fetchRecommendedModels,
  syncProviderSettings,
  syncModelSettings,
}

/**
 * A new call from the onboarding code must be named here before it type-checks.
 */
export type Outside = Pick<
  typeof realOutside,
  | 'isWeb'
  | 'offers'
  | 'isMac'
  | 'checkConfigured'
  | 'checkInstall'
  | 'readSettings'
  | 'saveSettings'
  | 'validateProvider'
  | 'listServerModels'
  | 'getAccessToken'
  | 'signInFailure'
  | 'verdileSetUserKey'
  | 'verdileLogin'
  | 'verdileSignup'
  | 'verdileListOrgs'
  | 'canPickOrganization'
  | 'verdileFinalize'
  | 'oauthCancel'
  | 'fetchRecommendedModels'
  | 'syncProviderSettings'
  | 'syncModelSettings'
>
