import { host } from '../../platform/host'

/** Whether to offer the desktop app where a feature needs it, instead of the feature. */
export const showsDesktopOffers = (): boolean => host.isWeb && !host.isMobileShell
