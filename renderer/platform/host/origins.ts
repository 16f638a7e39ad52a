import { APP_ORIGIN } from '../../../shared/app-origin'
import { bridge, isDesktop, member } from './bridge'

const DEFAULT_PORT = 26_866
const LOOPBACK_HOSTS: readonly string[] = ['127.0.0.1', 'localhost', '::1']
const PLATFORMS = ['darwin', 'win32', 'linux'] as const

export type Platform = (typeof PLATFORMS)[number] | 'web'

export function getPlatform(): Platform {
  const name = member('getPlatform')?.()
  return PLATFORMS.find((platform) => platform === name) ?? 'web'
}

export const isMac = (): boolean => getPlatform() === 'darwin'

/** Whether an address belongs to the app's own page, rather than to a server that hosts the page. */
export function isAppPage({ protocol, origin }: Pick<Location, 'protocol' | 'origin'>): boolean {
  return protocol === 'file:' || protocol === 'app:' || origin === APP_ORIGIN
}

export const loopbackOrigin = (port: unknown): string =>
  `http://127.0.0.1:${typeof port === 'number' ? port : DEFAULT_PORT}`

/** Where the local server's API lives: on this machine, or beside the page where one hosts both. */
export function getApiOrigin(): string {
  if (typeof window === 'undefined') return ''
  return isAppPage(window.location) ? loopbackOrigin(bridge.serverPort) : window.location.origin
}

export function isLocalApiOrigin(): boolean {
  const origin = getApiOrigin()
  if (!URL.canParse(origin)) return false
  return LOOPBACK_HOSTS.includes(new URL(origin).hostname.replace(/^\[|\]$/g, ''))
}

/** Null on the desktop, where the main process receives the answer itself. */
export const getOAuthRedirectUri = (connector: string): string | null =>
  isDesktop ? null : `${getApiOrigin()}/api/v1/oauth/callback/${connector}`

const originOf = (told: unknown): string | null =>
  typeof told === 'string' && URL.canParse(told) ? new URL(told).origin : null

/** Where the hosted service's console is in this environment. Null where only the build knows. */
export const getConsoleOrigin = (): string | null => originOf(bridge.consoleOrigin)
/** And where people sign in to it. */
export const getIdentityOrigin = (): string | null => originOf(bridge.identityOrigin)

/** Where another computer reaches this one's control plane for code tasks. */
export function getCodeControlPlaneOrigin(): string {
  if (!isDesktop) return getApiOrigin()
  const told: unknown = bridge.codeControlPlaneOrigin
  if (typeof told === 'string' && URL.canParse(told)) {
    const url = new URL(told)
    // Anything past the origin, credentials above all, would be lost on the way: refuse it whole.
    const bare = `${url.protocol}//${url.host}/` === url.href
    if (bare && (url.protocol === 'http:' || url.protocol === 'https:')) return url.origin
  }
  return loopbackOrigin(bridge.serverPort)
}
