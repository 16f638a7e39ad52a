import { fetchRecommendedModels } from '../../../brisel/api/settings'
import { syncModelSettings, syncProviderSettings } from '../../../lib/syncSettings'
import { host } from '../../../platform/host'

/** All that the first run asks of the desktop and the local server. */
export const realOutside = {
  ...host,
  /**
   * Signing in to the hosted service is not built into the main process yet. Until it is, the first
   * run begins with a key of one's own, and offers no account that nobody could open.
   */
  hostedAccount: host.isWeb,
  fetchRecommendedModels,
  syncProviderSettings,
  syncModelSettings,
}

export type Outside = Pick<
  typeof realOutside,
  | 'isWeb'
  | 'isMac'
  | 'hostedAccount'
  | 'checkConfigured'
  | 'checkInstall'
  | 'readSettings'
  | 'saveSettings'
  | 'validateProvider'
  | 'getAccessToken'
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
