import type { InstallStep } from '../../../shared/ipc-records'
import { listen, member, nothing, tell } from './bridge'

/** Long enough to see that the step is done. */
const SHOWN_MS = 600

/**
 * Installing the local server. A hosted page's server runs already, so there the events tell a
 * finished installation, and the first-run screens come to their end.
 */
export const install = {
  startInstall: tell('startInstall'),
  cancelInstall: tell('cancelInstall'),

  onInstallProgress(listener: (steps: readonly InstallStep[]) => void): () => void {
    const subscribe = member('onInstallProgress')
    if (subscribe) return subscribe(listener)
    const done: InstallStep = { id: 'server', label: 'Server is running', status: 'done' }
    queueMicrotask(() => listener([done]))
    return nothing
  },

  onInstallLog(listener: (text: string) => void): () => void {
    const subscribe = member('onInstallLog')
    if (subscribe) return subscribe(listener)
    queueMicrotask(() => listener('Server is running.\n'))
    return nothing
  },

  onInstallDone(listener: () => void): () => void {
    const subscribe = member('onInstallDone')
    if (subscribe) return subscribe(listener)
    const timer = setTimeout(listener, SHOWN_MS)
    return () => clearTimeout(timer)
  },

  onInstallError: listen('onInstallError'),
  onInstallCancelled: listen('onInstallCancelled'),
}
