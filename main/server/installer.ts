import type { InstallStatus } from '../../shared/ipc-records'
import { sendEvent } from './analytics'
import { installGit, installXcodeTools } from './install/git'
import { inspectBriselServerInstall } from './install/inspect'
import { type InstallerPage, type PlannedStep, runSteps } from './install/run'
import { installServer, startInstalled, verifyInstallation } from './install/server'
import { installUv } from './install/uv'
import { getChannel } from './server-source'

/** Both answers are one: the server's package holds all that it depends on. */
export async function checkInstallStatus(): Promise<InstallStatus> {
  const { installed } = await inspectBriselServerInstall()
  return { vekkoInstalled: installed, serverDepsReady: installed }
}

interface InstallerStepPlan {
  readonly needsXcodeStep: boolean
  readonly showGitStep: boolean
  readonly gitRequired: boolean
}

/** Only an install from git needs git, and on macOS the command line tools that bring it. */
function installerStepPlan(platform: string, channel: string): InstallerStepPlan {
  const fromGit = channel === 'git'
  return {
    needsXcodeStep: fromGit && platform === 'darwin',
    showGitStep: fromGit,
    gitRequired: fromGit,
  }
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

export const areInstallationsEnding = (): boolean => ending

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
