/** The phone app around a hosted page, and the plugins that it offers to the page. */
import { isWeb } from './bridge'

export interface VerdileAuthPlugin {
  readonly authenticate: (request: {
    readonly url: string
    readonly callbackScheme: string
  }) => Promise<{ readonly url: string }>
  readonly loadSession: () => Promise<{ readonly session: string }>
  readonly saveSession: (record: { readonly session: string }) => Promise<unknown>
  readonly clearSession: () => Promise<unknown>
}

/** `granted`, `prompt`, `prompt-with-rationale`, or a word for no. */
interface Permission {
  readonly receive: string
}

export interface PushPlugin {
  readonly register: () => Promise<unknown>
  readonly addListener: (event: string, listener: (told: unknown) => void) => unknown
  readonly checkPermissions: () => Promise<Permission>
  readonly requestPermissions: () => Promise<Permission>
}

/** Not every phone has the service that pushes. */
export interface PushSupportPlugin {
  readonly isSupported: () => Promise<{ readonly supported: boolean }>
}

interface MobileShell {
  readonly VerdileAuth?: VerdileAuthPlugin
  readonly PushNotifications?: PushPlugin
  readonly VerdilePush?: PushSupportPlugin
}

declare global {
  interface Window {
    readonly vekkoMobile?: MobileShell
  }
}

/** Null everywhere but in the phone app, whose page is built for it. */
export const mobileShell: MobileShell | null =
  isWeb && import.meta.env['VITE_MOBILE_SHELL'] === 'on' ? (window.vekkoMobile ?? {}) : null
