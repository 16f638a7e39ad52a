/** Puts updates in place: the server first, then a newer page, then one load of the window. */
import { APP_ORIGIN } from '../../shared/app-origin'
import { diagnostic, type DiagnosticLevel } from '../../shared/diagnostics'
import type { UiUpdateStatus, UpdateTrigger } from '../../shared/ipc-records'
import { SAVE_NOW_SOURCE } from '../../shared/web-page/page-storage'
import type { View } from '../../shell/types'
import { getAppDisplayVersion } from '../home/app-version'
import { endsWithin } from '../system/quit-flush'
import {
  type ReloadOutcome,
  serverOutcomeRecord,
  uiOutcomeRecord,
  type UpdateOutcome,
} from './update-journal'
import type { UpdateApplyDecision } from './update-logic'
import { withUpdateMaintenance } from './update-maintenance'
import type { PageUpdater, ServerUpdater } from './updaters'

/** The page writes down what stands in its fields, which may wait for the server. */
const SAVE_CEILING_MS = 1500

export interface Applying {
  readonly page: PageUpdater
  readonly server: ServerUpdater
  /** The window's page, where there is one. Asked anew each time: a window can go and another come. */
  readonly getView: () => View | null
  readonly tell: (status: UiUpdateStatus) => void
  readonly record: (outcome: UpdateOutcome) => void
}

export type ApplyRequest = UpdateApplyDecision & {
  readonly trigger: UpdateTrigger
  /** The page that the last check offered: empty without a version, null without an offer. */
  readonly offer: string | null
}

export const log = (level: DiagnosticLevel, event: string, error?: unknown) =>
  diagnostic('main.updater', level, `updater_${event}`, error)

const elapsedSince = (start: number): number => Math.round(performance.now() - start)

/** True when something newer is in place. The window is loading then. */
export const applyUpdates = (outside: Applying, request: ApplyRequest): Promise<boolean> =>
  withUpdateMaintenance(async () => {
    let isDone = false
    try {
      isDone = await applyInOrder(outside, request)
      return isDone
    } finally {
      // Nothing is loaded, and the page must not wait for that.
      if (request.applyServer && !isDone) outside.tell({ phase: 'rolled-back' })
    }
  })

async function applyInOrder(outside: Applying, request: ApplyRequest): Promise<boolean> {
  const { applyServer, applyUi } = request
  await savePage(outside)
  const isServerGood = !applyServer || (await applyServerUpdate(outside, request))
  if (isServerGood === null) return false
  const isPageNew = applyUi && (await applyPage(outside, request, isServerGood))
  if (isPageNew) return true
  if (!applyServer || !isServerGood) return false
  // The page learns of a new server as it does at a start.
  const view = outside.getView()
  if (view) {
    outside.tell({ phase: 'reloading' })
    await loadChosen(outside.page, view)
  }
  return true
}

async function savePage({ getView }: Applying): Promise<void> {
  const saved = getView()?.evaluate(SAVE_NOW_SOURCE)
  if (saved) await endsWithin(saved, SAVE_CEILING_MS)
}

/** False when the new server did not work: the old one is back then. Null when the app ended meanwhile. */
async function applyServerUpdate(
  { server, tell, record }: Applying,
  { trigger }: ApplyRequest,
): Promise<boolean | null> {
  // It will be away for a while, and the page shows why.
  tell({ phase: 'downloading' })
  const start = performance.now()
  const result = await server.maybeUpdateServer()
  // Whoever quits has no failed update: the next start goes on with it.
  if (result.outcome === 'cut-short') return null
  const outcome = serverOutcomeRecord(result, { trigger, durationMs: elapsedSince(start) })
  if (outcome) record(outcome)
  if (result.updated) log('INFO', 'server_updated')
  else if (result.error) log('ERROR', 'server_update_failed')
  return result.updated || !result.error
}

/** Whether a newer page is in service, and loaded where there is a window. */
async function applyPage(
  outside: Applying,
  { trigger, offer }: ApplyRequest,
  isServerGood: boolean,
): Promise<boolean> {
  const { page, record } = outside
  const from = servedVersion(page)
  const missed = { channel: 'ui', trigger, from } as const
  if (!isServerGood) {
    // A page belongs to a current server.
    log('WARNING', 'server_update_failed_deferring_ui_update_this_pass')
    const errorCode = 'server-update-failed'
    if (offer !== null) record({ ...missed, phase: 'skipped', errorCode, to: offer || null })
    return false
  }
  const start = performance.now()
  if (await page.applyUIUpdate()) {
    await activatePage(outside, { from, trigger, start })
    return true
  }
  const durationMs = elapsedSince(start)
  const tried = page.lastUiApplyAttempt()
  if (tried !== null) {
    record({ ...missed, phase: 'failed', errorCode: 'not-applied', to: tried, durationMs })
  } else if (offer !== null) {
    const errorCode = 'not-attempted'
    record({ ...missed, phase: 'skipped', errorCode, to: offer || null, durationMs })
  }
  return false
}

/** The version of the page that the next load gets. */
const servedVersion = (page: PageUpdater): string =>
  page.getCachedVersion() ?? getAppDisplayVersion()

interface Activation {
  readonly from: string
  readonly trigger: UpdateTrigger
  readonly start: number
}

/** Loads a page that has just come into service, and notes what became of it. */
async function activatePage(outside: Applying, { from, trigger, start }: Activation) {
  const to = servedVersion(outside.page)
  const outcome = await loadNewPage(outside)
  const attempt = { trigger, durationMs: elapsedSince(start) }
  outside.record(uiOutcomeRecord(outcome, { from, to }, attempt))
}

/** A new page that does not come to life is taken back, and the one before it shown. */
async function loadNewPage(outside: Applying): Promise<ReloadOutcome> {
  const { page, tell } = outside
  if (outside.getView() === null) return 'unverified'
  tell({ phase: 'reloading' })
  if (await comesToLife(outside)) return 'applied'
  log('ERROR', 'new_ui_bundle_failed_to_load_rolling_back')
  let outcome: ReloadOutcome = 'rolled-back'
  try {
    await page.rollbackUI()
  } catch (error) {
    outcome = 'rollback-failed'
    log('ERROR', 'ui_rollback_failed_falling_back_anyway', error)
  }
  tell({ phase: 'rolled-back' })
  if (await comesToLife(outside)) return outcome
  // The older one failed as well. The page that ships with the app always works.
  page.serveBundledPage()
  const view = outside.getView()
  if (view) await loadAgain(view)
  return outcome
}

/** Loads what is in service now. A window that was closed meanwhile has nothing to show. */
async function comesToLife({ page, getView }: Applying): Promise<boolean> {
  const view = getView()
  if (view === null) return true
  const starts = page.pageStarts(view)
  await loadChosen(page, view)
  return (await starts) || getView() !== view
}

async function loadChosen(page: PageUpdater, view: View): Promise<void> {
  page.resolveRendererLoad()
  await loadAgain(view)
}

/** Where the person was. A plain reload would begin at home, and the same address would load nothing. */
async function loadAgain(view: View): Promise<void> {
  const { hash } = new URL(view.url, APP_ORIGIN)
  await view.load(`${APP_ORIGIN}/?at=${Date.now()}${hash}`)
}

/**
 * A page in the cache that needs a certain server waited at the start for that server. Now that it runs, the
 * page is looked at again.
 */
export async function settleConstrainedCache(outside: Applying): Promise<void> {
  const { page } = outside
  if (page.isServingOta()) return
  const from = servedVersion(page)
  const start = performance.now()
  if ((await page.verifyServedUiCompat()) !== 'verified' || !page.isServingOta()) return
  log('INFO', 'constrained_ota_cache_verified_against_server_activating_with_health_check')
  await activatePage(outside, { from, trigger: 'boot', start })
}
