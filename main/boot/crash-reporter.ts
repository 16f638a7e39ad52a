import { chmodSync, mkdirSync } from 'node:fs'
import { diagnostic } from '../../shared/diagnostics'
import { folderPath } from '../../shell/application'

const LOG = 'main.crash-reporter'

/**
 * Leaves a report on this machine when the runtime itself fails, and sends nothing anywhere. Call it
 * once the app's name and folders are settled: it is the first to ask for them.
 */
export function startCrashReporter(): void {
  const directory = folderPath('crashDumps')
  try {
    mkdirSync(directory, { recursive: true })
    // A report may show what the process held.
    chmodSync(directory, 0o700)
  } catch (error) {
    diagnostic(LOG, 'WARNING', 'crash_reporter_has_no_folder', error)
    return
  }
  // Runtimes that can leave the environment out of a report do so.
  Object.assign(process.report ?? {}, { directory, reportOnFatalError: true, excludeEnv: true })
  diagnostic(LOG, 'INFO', 'crash_reporter_minidumps')
}
