import { IPC } from '../../shared/ipc-channels'
import type { ShellUpdateSnapshot, UpdateCheckResult } from '../../shared/ipc-records'
import { getAppDisplayVersion } from '../home/app-version'
import type { Off } from '../../shell/types'
import { answerAll } from '../system/ipc'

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

/** The page's questions about updates, and about the outcomes that it reports. */
export const updateAnswers = (): Off =>
  answerAll({
    [IPC.UI_UPDATE_CHECK]: () => NOT_CHECKED,
    [IPC.UI_UPDATE_APPLY]: () => false,
    [IPC.UI_SHELL_UPDATE_GET]: () => ({ available: false }),
    [IPC.SHELL_UPDATE_GET]: () => SNAPSHOT,
    [IPC.SHELL_UPDATE_CHECK]: () => SNAPSHOT,
    [IPC.SHELL_UPDATE_DOWNLOAD]: () => SNAPSHOT,
    [IPC.SHELL_UPDATE_INSTALL]: () => false,
    [IPC.UPDATE_JOURNAL_DRAIN]: () => [],
    [IPC.UPDATE_JOURNAL_ACK]: () => {},
  })

/** Looks for updates, and calls back once those found at the start are applied or declined. */
export const initUpdater = (onBootPollComplete: () => void): void => onBootPollComplete()
