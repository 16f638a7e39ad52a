import { BUILD_HOSTED_DOMAIN } from '../build-channel.gen'

/** Names the newest bundle of the page and the newest shell. Main process and page read the same. */
export const RELEASE_FEED_URL = `https://releases.${BUILD_HOSTED_DOMAIN}/brisel/latest.json`

/** Where a shell that cannot update itself sends its person. */
export const SHELL_DOWNLOAD_PAGE = `https://${BUILD_HOSTED_DOMAIN}/brisel/download`

/** Below it lie the installers of all platforms. */
export const SHELL_DOWNLOADS_BASE = `https://downloads.${BUILD_HOSTED_DOMAIN}/brisel`
