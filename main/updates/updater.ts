import { IPC } from '../../shared/ipc-channels'
import type { ShellUpdateSnapshot, UpdateCheckResult } from '../../shared/ipc-records'
import { getAppDisplayVersion } from '../home/app-version'
import { answer } from '../system/ipc'

/** This build never updates itself. It says so, and never that everything is up to date. */
const SNAPSHOT: ShellUpdateSnapshot = {
  phase: 'disabled',
  mode: 'auto',
  channel: 'preview',
  currentVersion: getAppDisplayVersion(),
  disabledReason: 'not-packaged',
}
const NOT_CHECKED: UpdateCheckResult = {
  ok: false,
  offline: false,
  updateAvailable: false,
  uiUpdateAvailable: false,
  serverUpdateAvailable: false,
  shellUpdateAvailable: false,
}

export function registerUpdateHandlers(): void {
  answer(IPC.UI_UPDATE_CHECK, () => NOT_CHECKED)
  answer(IPC.UI_UPDATE_APPLY, () => false)
  answer(IPC.UI_SHELL_UPDATE_GET, () => ({ available: false }))
  answer(IPC.SHELL_UPDATE_GET, () => SNAPSHOT)
  answer(IPC.SHELL_UPDATE_CHECK, () => SNAPSHOT)
  answer(IPC.SHELL_UPDATE_DOWNLOAD, () => SNAPSHOT)
  answer(IPC.SHELL_UPDATE_INSTALL, () => false)
}

/** Looks for updates, and calls back once those found at the start are applied or declined. */
export const initUpdater = (onBootPollComplete: () => void): void => onBootPollComplete()
