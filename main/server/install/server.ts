/*
 * Puts the server in place, checks it and starts it, as three steps that each come to an outcome
 * for `runSteps`. The order counts: the install stops a running server and replaces its files, the
 * check inspects what is there now, and the start runs it. A cancel takes a different way in each:
 * questions are let go through `unlessCancelled`, the uv command is handed `shouldAbort`, and a
 * start is ended by reaping the server.
 */
import { messageOf } from '../../../node/fetch-error'
import { forgetServerCapability } from '../launch/server-capability'
import { withServerLifecycle } from '../server-lifecycle'
import { startServer } from '../server-process'
import { getInstallSpec, getMinServerVersion, type InstallSpec } from '../server-source'
import { forceReapServer, stopServer } from '../server-stop'
import { PYTHON_RANGE, resolveUv } from '../uv-paths'
import { ABORT_POLL_MS } from './command'
import { inspectBriselServerInstall, type InstallInspection } from './inspect'
import { packageIndexEnvironment, resolvePypiInstallTarget } from './latest-release'
import { withUvOverrides } from './overrides'
import { failure, type InstallRun, type StepOutcome } from './run'
import { lockedServerInstallArgs } from './server-release-install'

/**
 * Settles the requirement and finds uv before it stops anything, so a failure in either leaves a
 * running server as it was.
 */
export async function installServer(run: InstallRun): Promise<StepOutcome> {
  run.log(`\n--- Installing brisel-server v${getMinServerVersion()}+ ---`)
  const spec = getInstallSpec()
  const overrides = spec.overrides.length > 0 ? ` (override: ${spec.overrides.join(', ')})` : ''
  run.log(`Source: ${spec.channel} — ${spec.package}${overrides}`)
  const requirement = await chooseRequirement(run, spec)
  if (requirement === null) {
    return failure('Could not select a server release. Retry when PyPI is available.')
  }
  const uv = await resolveUv()
  if (uv === null) return failure('uv installation failed')

  run.log('Python: uv-managed (UV_PYTHON_PREFERENCE=only-managed)')
  // Has uv replace a server that is already there, even one of the same version.
  const reinstall = ['--force', '--reinstall', '--python', PYTHON_RANGE]
  // Stopping and installing share one turn, so another start or update that waits for its turn
  // can't come between them.
  const { code } = await withServerLifecycle(async () => {
    // A cancel while another start or update had its turn.
    if (run.shouldAbort()) return { code: 1 }
    // One that runs would go on as it was, with other files under it.
    await stopServer()
    forgetServerCapability()
    // Usually uv runs the release script, which gets uv's path and these arguments in turn. With
    // BRISEL_SERVER_PACKAGE set, the arguments come back unchanged and go straight to uv.
    const args = lockedServerInstallArgs(uv, ['tool', 'install', requirement, ...reinstall])
    const index = spec.channel === 'pypi' ? packageIndexEnvironment() : {}
    return withUvOverrides(spec.overrides, (env) =>
      run.command(uv, args, { UV_PYTHON_PREFERENCE: 'only-managed', ...index, ...env }),
    )
  })
  // A cancel also gets here, with code 1 when it came before the turn. Nobody sees this failure
  // then: `run.log` stays silent and `runSteps` asks for a cancel before it reads the outcome.
  if (code !== 0) {
    run.log('\nERROR: Failed to install brisel-server.')
    return failure('brisel-server installation failed')
  }
  run.log('brisel-server installed.')
  return 'done'
}

/** The exact requirement to install, or null when the package index names no release. */
async function chooseRequirement(run: InstallRun, spec: InstallSpec): Promise<string | null> {
  // Only a pypi install without a named package asks the index. It pins the answer, so that 9.9
  // becomes `brisel-server==9.9`.
  if (spec.channel !== 'pypi' || process.env['BRISEL_SERVER_PACKAGE']) return spec.package
  const target = await run.unlessCancelled(resolvePypiInstallTarget())
  if (target === null) return null
  run.log(`Resolved brisel-server ${target.version} from PyPI`)
  return `brisel-server==${target.version}`
}

export async function verifyInstallation(run: InstallRun): Promise<StepOutcome> {
  run.log('\n--- Verifying installation ---')
  const found = await run.unlessCancelled(inspectBriselServerInstall())
  if (!found.installed) {
    run.log(missingText(found))
    return failure('Verification failed')
  }
  if (found.binary !== null) run.log(`brisel-server found at ${found.binary}`)
  run.log('brisel-server is ready!')
  return 'done'
}

/**
 * With strict null checks, a new reason without a case here does not compile.
 */
function missingText(found: Extract<InstallInspection, { readonly installed: false }>): string {
  switch (found.reason) {
    case 'binary-missing':
      return 'ERROR: brisel-server binary not found after installation.'
    case 'version-unknown':
      return `ERROR: brisel-server was found at ${found.binary}, but its version could not be determined via uv.\nCause: ${found.detail}`
    case 'below-minimum':
      return `ERROR: brisel-server v${found.version} at ${found.binary} is below the required minimum v${found.minVersion}.`
  }
}

/** A server that does not start is no failed installation: the app tries again at its next launch. */
export async function startInstalled(run: InstallRun): Promise<StepOutcome> {
  run.log('\n--- Starting server ---')
  try {
    const result = await startUnlessCancelled(run)
    if (result.ok) {
      run.log(`Server running on http://127.0.0.1:${result.port}`)
      return 'done'
    }
    run.log(`WARNING: server did not start: ${result.reason}`)
    run.log('You can retry by re-launching the app.')
  } catch (error) {
    run.log(`WARNING: server start threw: ${messageOf(error)}`)
  }
  return 'warning'
}

/** A first start may take minutes: a cancel ends it instead of waiting for it. */
async function startUnlessCancelled(run: InstallRun): ReturnType<typeof startServer> {
  // Holds one reap at most: a filled list keeps later ticks from starting another, and lets the
  // end wait for it.
  const reaping: Promise<void>[] = []
  const watch = setInterval(() => {
    if (reaping.length === 0 && run.shouldAbort()) reaping.push(forceReapServer())
  }, ABORT_POLL_MS)
  try {
    return await startServer()
  } finally {
    // The watch ends first, so no reap can begin after the list is read. The step then waits until
    // the reap is through.
    clearInterval(watch)
    await Promise.all(reaping)
  }
}
