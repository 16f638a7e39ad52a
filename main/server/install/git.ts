import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { findOnPath } from '../uv-paths'
import { failure, type InstallRun, type StepOutcome } from './run'

/** What an installation from git needs first: git itself, and on macOS the tools that bring it. */
const GIT_DOWNLOAD_PAGE = 'https://git-scm.com/download/win'
const ALTERNATE_INSTALLER = '/System/Library/CoreServices/Install Command Line Developer Tools.app'
const XCODE_WAIT_MS = 15_000
const XCODE_POLL_MS = 3000

const hasXcodeTools = async (run: InstallRun): Promise<boolean> =>
  (await run.command('xcode-select', ['-p'])).code === 0

async function launchXcodeInstaller(run: InstallRun): Promise<boolean> {
  if ((await run.command('xcode-select', ['--install'])).code === 0) return true
  run.log('Trying alternate install method...')
  return (await run.command('open', [ALTERNATE_INSTALLER])).code === 0
}

/** The system installs them in a window of its own, which may take long: nothing waits for its end. */
export async function installXcodeTools(run: InstallRun): Promise<StepOutcome> {
  run.log('--- Checking for Xcode Command Line Tools ---')
  if (await hasXcodeTools(run)) {
    run.log('Xcode Command Line Tools found.')
    return 'done'
  }
  run.log('Xcode Command Line Tools not found.')
  run.log('Please click "Install" in the system dialog.')
  if (!(await launchXcodeInstaller(run))) {
    run.log('Could not launch Xcode installer automatically.')
    run.log('Please run manually in Terminal: xcode-select --install')
    return 'warning'
  }
  run.log('Installer launched. Continuing with dependency checks while CLT installs.')
  run.log('You can also install manually from Terminal: xcode-select --install')
  const deadline = Date.now() + XCODE_WAIT_MS
  while (Date.now() < deadline && !run.shouldAbort()) {
    if (await hasXcodeTools(run)) {
      run.log('Xcode Command Line Tools installed.')
      return 'done'
    }
    run.log('.')
    await run.unlessCancelled(sleep(XCODE_POLL_MS))
  }
  run.log('Xcode Command Line Tools still installing in background (non-blocking).')
  return 'warning'
}

const POSIX_ADVICE = {
  darwin: ['Install it with: xcode-select --install'],
  other: [
    'Install it with your package manager, e.g.:',
    '  Debian/Ubuntu: sudo apt install git',
    '  Fedora:        sudo dnf install git',
  ],
}

export async function installGit(run: InstallRun): Promise<StepOutcome> {
  run.log('--- Checking for git ---')
  const found = await findOnPath('git')
  if (found) {
    run.log(`git found at ${found}.`)
    return 'done'
  }
  if (process.platform === 'win32') return installGitOnWindows(run)
  run.log('\nERROR: git is not installed.')
  for (const line of POSIX_ADVICE[process.platform === 'darwin' ? 'darwin' : 'other']) run.log(line)
  return failure('git is required but not found.')
}

const WINGET_ARGS = [
  'install',
  '--id',
  'Git.Git',
  '-e',
  '--source',
  'winget',
  '--accept-package-agreements',
  '--accept-source-agreements',
]

async function installGitOnWindows(run: InstallRun): Promise<StepOutcome> {
  run.log('git not found. Installing via winget...')
  if ((await run.command('winget', WINGET_ARGS)).code !== 0) {
    run.log('\nERROR: Failed to install git via winget.')
    run.log(`Install it manually from: ${GIT_DOWNLOAD_PAGE}`)
    return failure('Failed to install git.')
  }
  const folder = [
    'C:\\Program Files\\Git\\cmd',
    join(process.env['LOCALAPPDATA'] ?? '', 'Programs', 'Git', 'cmd'),
  ].find((place) => existsSync(join(place, 'git.exe')))
  if (!folder) {
    run.log('\nERROR: git was installed but its path could not be located.')
    return failure('git installed but path not found.')
  }
  // The running app inherited its PATH before git was there.
  const path = process.env['PATH'] ?? ''
  if (!path.split(delimiter).includes(folder)) {
    process.env['PATH'] = `${folder}${delimiter}${path}`
  }
  if (!(await findOnPath('git'))) {
    run.log('\nERROR: git was installed but is still not resolvable on PATH.')
    return failure('git not resolvable after install.')
  }
  run.log('git installed successfully.')
  return 'done'
}
