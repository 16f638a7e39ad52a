import { diagnostic } from '../../shared/diagnostics'
import type { InstallStatus } from '../../shared/ipc-records'
import { resolvePypiInstallTarget } from '../updates/server-updater'
import { installerStepPlan, meetsMinVersion } from '../updates/update-logic'
import { sendEvent } from './analytics'
import { ABORT_POLL_MS } from './install/command'
import { installGit, installXcodeTools } from './install/git'
import {
  failure,
  type InstallerPage,
  type InstallRun,
  type PlannedStep,
  runSteps,
  type StepOutcome,
} from './install/run'
import { installUv } from './install/uv'
import { forgetServerCapability } from './launch/server-capability'
import { withServerLifecycle } from './server-lifecycle'
import { startServer } from './server-process'
import { lockedServerInstallArgs } from './install/server-release-install'
import {
  getChannel,
  getDevServerDir,
  getInstallSpec,
  getMinServerVersion,
  type InstallSpec,
} from './server-source'
import { forceReapServer } from './server-stop'
import {
  findOnPath,
  getBriselServerBin,
  inspectInstalledVersion,
  PYTHON_RANGE,
  resolveUv,
  withUvOverrides,
} from './uv-paths'

const LOG = 'main.installer'

// --- What is installed -----------------------------------------------------------------------

export type InstallInspection =
  /** Without a binary the server runs from its source folder. */
  | { readonly installed: true; readonly binary: string | null }
  | { readonly installed: false; readonly reason: 'binary-missing' }
  | {
      readonly installed: false
      readonly reason: 'version-unknown'
      readonly binary: string
      readonly detail: string
    }
  | {
      readonly installed: false
      readonly reason: 'below-minimum'
      readonly binary: string
      readonly version: string
      readonly minVersion: string
    }

export async function inspectBriselServerInstall(): Promise<InstallInspection> {
  if (getDevServerDir() !== null) return { installed: true, binary: null }
  const binary = getBriselServerBin() ?? (await findOnPath('brisel-server'))
  if (binary === null) return { installed: false, reason: 'binary-missing' }

  const probe = await inspectInstalledVersion()
  if (probe.version === null) {
    const event = 'installer_brisel_server_version_could_not_be_determined_reinstall_needed'
    diagnostic(LOG, 'INFO', event)
    return { installed: false, reason: 'version-unknown', binary, detail: probe.reason }
  }
  const { version } = probe
  const minVersion = getMinServerVersion()
  if (!meetsMinVersion(version, minVersion)) {
    diagnostic(LOG, 'INFO', 'installer_brisel_server_is_below_minimum_needs_upgrade')
    return { installed: false, reason: 'below-minimum', binary, version, minVersion }
  }
  return { installed: true, binary }
}

/** Both answers are one: the server's package holds all that it depends on. */
export async function checkInstallStatus(): Promise<InstallStatus> {
  const { installed } = await inspectBriselServerInstall()
  return { vekkoInstalled: installed, serverDepsReady: installed }
}

// --- The installation ------------------------------------------------------------------------

/** The exact requirement to install, or null when the package index names no release. */
async function chooseRequirement(run: InstallRun, spec: InstallSpec): Promise<string | null> {
  if (spec.channel !== 'pypi' || process.env['BRISEL_SERVER_PACKAGE']) return spec.package
  const target = await resolvePypiInstallTarget()
  if (target === null) return null
  run.log(`Resolved brisel-server ${target.version} from PyPI`)
  return `brisel-server==${target.version}`
}

async function installServer(run: InstallRun): Promise<StepOutcome> {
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
  const reinstall = ['--force', '--reinstall', '--python', PYTHON_RANGE]
  const { code } = await withServerLifecycle(async () => {
    // A cancel while another start or update had its turn.
    if (run.shouldAbort()) return { code: 1 }
    forgetServerCapability()
    const args = lockedServerInstallArgs(uv, ['tool', 'install', requirement, ...reinstall])
    return withUvOverrides(spec.overrides, (env) =>
      run.command(uv, args, { UV_PYTHON_PREFERENCE: 'only-managed', ...env }),
    )
  })
  if (code !== 0) {
    run.log('\nERROR: Failed to install brisel-server.')
    return failure('brisel-server installation failed')
  }
  run.log('brisel-server installed.')
  return 'done'
}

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

async function verifyInstallation(run: InstallRun): Promise<StepOutcome> {
  run.log('\n--- Verifying installation ---')
  const found = await inspectBriselServerInstall()
  if (!found.installed) {
    run.log(missingText(found))
    return failure('Verification failed')
  }
  if (found.binary !== null) run.log(`brisel-server found at ${found.binary}`)
  run.log('brisel-server is ready!')
  return 'done'
}

/** A first start may take minutes: a cancel ends it instead of waiting for it. */
async function startUnlessCancelled(run: InstallRun): ReturnType<typeof startServer> {
  const reaping: Promise<void>[] = []
  const watch = setInterval(() => {
    if (reaping.length === 0 && run.shouldAbort()) reaping.push(forceReapServer())
  }, ABORT_POLL_MS)
  try {
    return await startServer()
  } finally {
    clearInterval(watch)
    await Promise.all(reaping)
  }
}

/** A server that does not start is no failed installation: the app tries again at its next launch. */
async function startInstalled(run: InstallRun): Promise<StepOutcome> {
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
    run.log(`WARNING: server start threw: ${error instanceof Error ? error.message : error}`)
  }
  return 'warning'
}

function planSteps(): readonly PlannedStep[] {
  const { needsXcodeStep, showGitStep } = installerStepPlan(process.platform, getChannel())
  return [
    ...(needsXcodeStep
      ? [{ id: 'xcode', label: 'Xcode Command Line Tools', run: installXcodeTools }]
      : []),
    ...(showGitStep ? [{ id: 'git', label: 'Check / install git', run: installGit }] : []),
    { id: 'uv', label: 'Install uv (Python package manager)', run: installUv },
    { id: 'brisel-server', label: 'Install brisel-server', run: installServer },
    { id: 'verify', label: 'Verify installation', run: verifyInstallation },
    { id: 'server', label: 'Start server', run: startInstalled },
  ]
}

let ending = false

/** For the quit: an installation under way ends, so that nothing waits for it or outlives the app. */
export function endInstallations(): void {
  ending = true
}

/**
 * Installs and starts the local server, telling the page as it goes. True when it reached its end.
 * The caller runs one at a time.
 */
export async function runInstaller(
  page: InstallerPage,
  { shouldAbort = () => false }: { readonly shouldAbort?: () => boolean } = {},
): Promise<boolean> {
  const end = await runSteps(planSteps(), page, () => ending || shouldAbort())
  if (end !== 'done') return false
  sendEvent('VEKKOAPP_INSTALLATION_SUCCESS')
  page.push('install:done')
  return true
}
