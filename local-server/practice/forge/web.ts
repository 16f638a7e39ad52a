import { BUILD_HOSTED_DOMAIN } from '../../../shared/build-channel.gen'

/** Where the practice GitHub says that it is. Git finds its repositories on this disk. */
export const WEB = `https://github.${BUILD_HOSTED_DOMAIN}`
