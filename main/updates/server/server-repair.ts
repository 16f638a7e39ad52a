/** Mends a server that is installed and does not start. Whoever asks starts it again. */
import { diagnostic, type DiagnosticLevel } from '../../../shared/diagnostics'
import type { ServerStartResult } from '../../../shared/ipc-records'
import { withServerLifecycle } from '../../server/server-lifecycle'
import { startServer } from '../../server/server-process'
import { isServerRunning, noteUnrecovered } from '../../server/server-state'
import { stopServer } from '../../server/server-stop'
import { PYTHON_MAX_EXCL, PYTHON_MIN, resolveUv } from '../../server/uv-paths'
import { uvToolsDir } from './ask-tool'
import { installRelease, reinstallFromSource } from './install'
import { readInterpreter } from './installed-source'
import { refusesOurKey } from './replace-server'
import { interruptedUpdate, putBackReplaced, settleReplacement } from './replaced-server'
import { looksLikeBrokenInstall } from './server-logic'
import { areServerUpdatesOff } from './server-updater'

const log = (level: DiagnosticLevel, event: string) =>
  diagnostic('main.server-updater', level, event)

type Interpreter = readonly [major: number, minor: number]
const isBelow = ([major, minor]: Interpreter, limit: Interpreter): boolean =>
  major < limit[0] || (major === limit[0] && minor < limit[1])
const isSupportedPython = (python: Interpreter): boolean =>
  !isBelow(python, PYTHON_MIN) && isBelow(python, PYTHON_MAX_EXCL)

/** Runs alone, with `uv`. Whatever goes wrong, nothing was mended. */
async function mend(
  withoutUv: string,
  step: (uv: string, tools: string | null) => Promise<boolean>,
): Promise<boolean> {
  try {
    const uv = await resolveUv()
    if (uv !== null) return await withServerLifecycle(async () => step(uv, await uvToolsDir(uv)))
    log('WARNING', withoutUv)
  } catch (error) {
    diagnostic('main.server-updater', 'ERROR', 'server_updater_repair_failed', error)
  }
  return false
}

async function reinstall(uv: string, tools: string | null): Promise<boolean> {
  if (isServerRunning()) await stopServer()
  return (await reinstallFromSource(uv, tools)).ok
}

/** An older installer took any Python that it found, and newer servers can't be read by that. */
export async function recreateVenvIfUnsupportedPython(): Promise<boolean> {
  if (areServerUpdatesOff()) return false
  const withoutUv = 'server_updater_uv_not_found_on_the_system_skipping_venv_python_check'
  return mend(withoutUv, async (uv, tools) => {
    const python = tools && readInterpreter(tools)
    if (!python || isSupportedPython(python)) return false
    log('WARNING', 'server_updater_brisel_server_venv_on_unsupported_python_recreating')
    if (!(await reinstall(uv, tools))) {
      log('ERROR', 'server_updater_venv_recreate_reinstall_failed')
      return false
    }
    const now = readInterpreter(tools)
    const isMended = now === null || isSupportedPython(now)
    if (isMended) log('INFO', 'server_updater_venv_recreated_on_python')
    else {
      const event =
        'server_updater_reinstall_left_venv_on_python_uv_did_not_re_select_the_interpreter'
      log('ERROR', event)
    }
    return isMended
  })
}

/** Installs the same release afresh where parts of it are missing. */
export async function repairServerInstall(startLog: string): Promise<boolean> {
  if (areServerUpdatesOff()) return false
  if (!looksLikeBrokenInstall(startLog)) {
    log('INFO', 'server_updater_start_failure_is_not_a_broken_install_skipping_repair_reinstall')
    return false
  }
  const withoutUv = 'server_updater_uv_not_found_on_the_system_cannot_repair_the_server_install'
  return mend(withoutUv, async (uv, tools) => {
    const event =
      'server_updater_start_failure_looks_like_a_broken_install_attempting_a_clean_reinstall_to_repair_the_'
    log('WARNING', event)
    const isMended = await reinstall(uv, tools)
    if (isMended) log('INFO', 'server_updater_repair_reinstall_completed_retrying_server_start')
    else log('ERROR', 'server_updater_repair_reinstall_failed')
    return isMended
  })
}

/**
 * Starts the server. One that an update has left here, and that does not work, gives way to the old one: the
 * app may have ended before that was known, or the way back was barred then.
 */
export async function startServerAfterUpdate(
  noteRolledBack = () => {},
): Promise<ServerStartResult> {
  if (interruptedUpdate() === null) return startServer()
  // An update that is under way settles this by itself.
  return withServerLifecycle(async () => {
    const started = await startProved()
    if (started.ok || !(await rollBackInterruptedUpdate())) return started
    noteRolledBack()
    return startServer()
  })
}

async function startProved(): Promise<ServerStartResult> {
  const started = await startServer()
  if (!started.ok) return started
  if (interruptedUpdate() !== null && (await refusesOurKey(started.port))) {
    await stopServer()
    // Read by people only where the old one does not come back.
    const reason =
      'The new server refuses this app, and the old one could not be put back. Are you online?'
    noteUnrecovered(reason)
    return { ok: false, port: started.port, reason }
  }
  await settleReplacement()
  return started
}

/** The old server comes back in place of one that does not work. */
export async function rollBackInterruptedUpdate(): Promise<boolean> {
  const previous = interruptedUpdate()
  if (previous === null) return false
  const withoutUv = 'server_updater_uv_not_found_on_the_system_cannot_repair_the_server_install'
  const isBack =
    (await withServerLifecycle(putBackReplaced)) ||
    (await mend(withoutUv, async (uv) => (await installRelease(uv, previous)).ok))
  if (isBack) await settleReplacement()
  return isBack
}
