// What both commands need before they can begin: the packages and a browser. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = resolve(fileURLToPath(import.meta.url), '../..')
const onWindows = process.platform === 'win32'

/** Runs a program to its end and answers whether it succeeded. */
export function run(command, args, options = {}) {
  const done = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: onWindows,
    ...options,
  })
  return done.status === 0
}

/** Installs the packages of the lock file unless they stand there already. */
export function ensurePackages() {
  const installed = join(root, 'node_modules/.package-lock.json')
  const wanted = join(root, 'package-lock.json')
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return
  console.log('Installing packages…')
  if (!run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])) {
    console.error('The packages could not be installed. Look at the lines above, then try again.')
    process.exit(1)
  }
}

const browserNames = onWindows
  ? ['chrome.exe', 'msedge.exe']
  : ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const usualPlaces = {
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((name) =>
    process.env[name]
      ? [
          join(process.env[name], 'Google/Chrome/Application/chrome.exe'),
          join(process.env[name], 'Microsoft/Edge/Application/msedge.exe'),
        ]
      : [],
  ),
}

function findBrowser() {
  if (process.env.BRISEL_BROWSER) return process.env.BRISEL_BROWSER
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const candidates = browserNames.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...candidates, ...(usualPlaces[process.platform] ?? [])].find((path) => existsSync(path))
}

function isDebianRoot() {
  if (process.getuid?.() !== 0 || !existsSync('/etc/os-release')) return false
  return /^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))
}

/** The path of a Chromium, installed first where that is possible without asking. */
export function ensureBrowser() {
  const found = findBrowser()
  if (found) return found
  if (isDebianRoot()) {
    console.log('Installing Chromium…')
    const quiet = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    run('apt-get', ['update', '-qq'], quiet)
    run('apt-get', ['install', '-y', '-qq', 'chromium'], quiet)
    const installed = findBrowser()
    if (installed) return installed
  }
  console.error(
    'Brisel needs Chromium, Chrome or Edge: install one, or set BRISEL_BROWSER to its path.',
  )
  process.exit(1)
}
