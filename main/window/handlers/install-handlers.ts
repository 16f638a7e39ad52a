import { IPC } from '../../../shared/ipc-channels'
import { checkInstallStatus, runInstaller } from '../../server/installer'
import { answer, hasPage, push } from '../../system/ipc'

/** The install that runs now. Its end frees the place, however it ends. */
let activeInstall: { cancelled: boolean } | null = null

async function install(): Promise<boolean> {
  if (activeInstall || !hasPage()) return false
  const run = { cancelled: false }
  activeInstall = run
  try {
    return await runInstaller({ push }, { shouldAbort: () => run.cancelled })
  } finally {
    activeInstall = null
  }
}

/** True when there was one to cancel. It ends at its next step. */
function cancelInstall(): boolean {
  if (!activeInstall) return false
  activeInstall.cancelled = true
  return true
}

export function registerInstallHandlers(): void {
  answer(IPC.INSTALL_CHECK, checkInstallStatus)
  answer(IPC.INSTALL_START, install)
  answer(IPC.INSTALL_CANCEL, cancelInstall)
}
