/*
 * Saves the onboarding settings in a fixed order, file first, then server, then models, and
 * decides what the outcome means for the first run. The writer is passed in, and failures come
 * back as results, not exceptions. `installResultAction` then weighs a failed result against the
 * state of the installation.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import type { InstallStatus } from '../../../../shared/ipc-records'
import { sharedTranslator } from '../../../lib/i18n'
import { pickRoleModelLines } from '../../../lib/sync-settings'
import { failureText } from '../failure-text'

type Lines = readonly string[]

export interface SettingsWriter {
  readonly saveSettings: (text: string) => Promise<unknown>
  readonly syncToDb: (lines: Lines) => Promise<boolean>
  readonly syncModels: (lines: Lines) => Promise<boolean>
}

export type SaveResult =
  | { readonly ok: true }
  | { readonly ok: false; readonly error: string; readonly dbSyncFailed?: true }

/** Writes the settings file, then tells the server. A model it will not take can be picked later. */
export async function saveOnboardingSettings(
  { saveSettings, syncToDb, syncModels }: SettingsWriter,
  lines: Lines,
): Promise<SaveResult> {
  const t = sharedTranslator('setup')
  try {
    await saveSettings(lines.join('\n'))
    // The file is already written at this point. The flag tells this failure apart from one of the
    // file itself.
    if (!(await syncToDb(lines))) {
      return { ok: false, error: t('onboarding.errors.saveToServerFailed'), dbSyncFailed: true }
    }
  } catch (error) {
    return { ok: false, error: failureText(error, t('onboarding.errors.saveFailed')) }
  }
  // A failure here is only logged, and the result stays ok.
  await syncModels(pickRoleModelLines(lines)).catch((error: unknown) =>
    diagnostic(
      'renderer.pages.arcade.OnboardingScreen',
      'ERROR',
      'onboarding_best_effort_model_sync_failed',
      error,
    ),
  )
  return { ok: true }
}

export type AfterSave =
  | { readonly action: 'success' }
  /** There is no server yet: it reads the file when it is installed. */
  | { readonly action: 'defer' }
  | { readonly action: 'error'; readonly error: string }

export function installResultAction(result: SaveResult, status: InstallStatus | null): AfterSave {
  if (result.ok) return { action: 'success' }
  // An unknown status, null, does not count as missing, so the error is shown. Installed but
  // without ready dependencies does count, and a failed sync is then deferred.
  const isMissing = status !== null && !(status.vekkoInstalled && status.serverDepsReady)
  return result.dbSyncFailed && isMissing
    ? { action: 'defer' }
    : { action: 'error', error: result.error }
}
