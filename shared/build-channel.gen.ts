// Written by scripts/build-channel.mjs.
export const BUILD_BRISEL_SERVER_REF: string = ''
export const BUILD_VEKKO_REF: string = ''
/**
 * The annotation keeps the type wide. Without it the constant would have the literal type 'pypi',
 * and comparing it with another literal would not compile.
 */
export const BUILD_BRISEL_SERVER_CHANNEL: string = 'pypi'
export const BUILD_BRISEL_SERVER_MIN_VERSION: string = '0.26.12.3.2'
export const BUILD_QUORL_API_URL: string = ''
export const BUILD_APP_VERSION: string = '2.26.12.4.1'
export const BUILD_HOSTED_DOMAIN: string = 'verdile.example'
export const BUILD_UV_INSTALL_SHA256: string = ''
