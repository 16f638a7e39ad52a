import type { ViewRules } from '../../shell/types'

/** The app's own voice input and notifications: never an embedded page's. */
const OWN: readonly string[] = ['media', 'audioCapture', 'notifications']

type Permission = NonNullable<ViewRules['permission']>

export const rendererPermission =
  (pageOrigin: string): Permission =>
  (name, { origin, isMainFrame }) =>
    OWN.includes(name) && isMainFrame && origin === pageOrigin
