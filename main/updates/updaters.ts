/** What the orchestrator asks of the updaters. */
import { countRunningTasks } from '../server/running-tasks'
import { isServerRunning } from '../server/server-state'
import { pageStarts } from './page/page-start'
import { verifyServedUiCompat } from './page/server-compat'
import {
  getCachedVersion,
  isServingOta,
  otaEnabled,
  resolveRendererLoad,
  rollbackUI,
  serveBundledPage,
} from './page/ui-cache'
import {
  applyUIUpdate,
  checkForUIUpdate,
  fetchManifest,
  hasInternet,
  lastUiApplyAttempt,
} from './page/ui-updater'
import {
  areServerUpdatesOff,
  checkForServerUpdate,
  maybeUpdateServer,
} from './server/server-updater'

export const pageUpdater = {
  otaEnabled,
  hasInternet,
  fetchManifest,
  checkForUIUpdate,
  applyUIUpdate,
  lastUiApplyAttempt,
  getCachedVersion,
  isServingOta,
  resolveRendererLoad,
  serveBundledPage,
  rollbackUI,
  verifyServedUiCompat,
  pageStarts,
}
export type PageUpdater = typeof pageUpdater

export const serverUpdater = {
  areServerUpdatesOff,
  checkForServerUpdate,
  maybeUpdateServer,
  isServerRunning,
  countRunningTasks,
}
export type ServerUpdater = typeof serverUpdater
