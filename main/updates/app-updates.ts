/** The one updater of this app: the page's questions to it, and the hours at which it looks by itself. */
import { IPC } from '../../shared/ipc-channels'
import type { AppWindow, Off, Shell, View } from '../../shell/types'
import { buildKindStrict } from '../home/brisel-home'
import { homeSettings } from '../home/home-settings'
import { defer } from '../system/defer'
import { answerAll, push } from '../system/ipc'
import { log } from './apply-updates'
import { recordUpdatePhase, updateJournalAnswers } from './update-journal'
import { shellAutoUpdateEnabledFor } from './shell/shell-auto-update-rollout'
import {
  checkShellAutoUpdate,
  configureShellAutoUpdate,
  downloadShellAutoUpdate,
  getShellAutoUpdateSnapshot,
  requestShellInstall,
  startShellAutoUpdatePolling,
} from './shell/shell-auto-update-runtime'
import { createUpdater } from './updater'
import { pageUpdater, serverUpdater } from './updaters'

const UPDATE_POLL_MS = 4 * 3_600_000
/** The first page has the machine for itself. */
const PAGE_SETTLES_MS = 1500

let view: View | null = null
const pageReady = defer()

const getMode = () => (homeSettings().get('UI_UPDATE_MODE') === 'manual' ? 'manual' : 'auto')

const updater = createUpdater({
  page: pageUpdater,
  server: serverUpdater,
  shell: { getSnapshot: getShellAutoUpdateSnapshot, check: () => checkShellAutoUpdate('manual') },
  getView: () => (view?.gone ? null : view),
  getMode,
  tell: (status) => push(IPC.UI_UPDATE_STATUS, status),
  record: recordUpdatePhase,
})

export function updateAnswers(_shell: Shell, { main }: AppWindow): Off {
  view = main
  const ends = [
    main.onLoaded(() => setTimeout(pageReady.settle, PAGE_SETTLES_MS)),
    updateJournalAnswers(),
    answerAll({
      [IPC.UI_UPDATE_CHECK]: updater.check,
      [IPC.UI_UPDATE_APPLY]: updater.apply,
      [IPC.UI_SHELL_UPDATE_GET]: updater.getShellOffer,
      [IPC.SHELL_UPDATE_GET]: getShellAutoUpdateSnapshot,
      [IPC.SHELL_UPDATE_CHECK]: () => checkShellAutoUpdate('manual'),
      [IPC.SHELL_UPDATE_DOWNLOAD]: downloadShellAutoUpdate,
      [IPC.SHELL_UPDATE_INSTALL]: requestShellInstall,
    }),
  ]
  return () => {
    view = null
    for (const end of ends) end()
  }
}

/** Looks for updates, and calls back once those found at the start are applied or declined. */
export async function initUpdater(
  onBootPollComplete: () => void,
  countToolsAtWork: () => number,
): Promise<void> {
  // A shell that waits since an earlier launch ends the app for its install: not amid the other updates.
  const others = defer()
  const shellSettled = attempt('shell_boot_check_failed', () => {
    const override = homeSettings().get('SHELL_AUTO_UPDATE_ENABLED')
    configureShellAutoUpdate({
      enabled: shellAutoUpdateEnabledFor(buildKindStrict(), override),
      getMode,
      countToolsAtWork,
    })
    return startShellAutoUpdatePolling(pageReady.settled, others.settled)
  })
  await pageReady.settled
  log('INFO', 'boot_check_mode')
  await attempt('boot_check_failed', () => updater.poll(true))
  await attempt('compat_settle_failed', updater.settleCache)
  others.settle()
  await shellSettled
  onBootPollComplete()
  setInterval(() => {
    log('INFO', 'periodic_check_mode')
    void attempt('periodic_check_failed', () => updater.poll(false))
  }, UPDATE_POLL_MS).unref()
}

async function attempt(event: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  } catch (error) {
    log('ERROR', event, error)
  }
}
