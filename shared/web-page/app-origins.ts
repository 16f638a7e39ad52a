/** Where applications that the agent built are seen from a hosted page: never at the page's own origin. */
import { BUILD_HOSTED_DOMAIN } from '../build-channel.gen'

/** Apps that were published. */
export const PUBLISHED_APPS_ORIGIN = `https://apps.${BUILD_HOSTED_DOMAIN}`

/** A page that a local server shows, and the apps that run beside it. */
export const LOCAL_WEB_HOST = 'brisel.localhost'
export const LOCAL_APPS_DOMAIN = `apps.${LOCAL_WEB_HOST}`
