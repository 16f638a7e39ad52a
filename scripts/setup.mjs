// What both commands need before they can begin: the packages and a browser. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser } from '../shell/browser/find-browser.mjs'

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

function isDebianRoot() {
  if (process.getuid?.() !== 0 || !existsSync('/etc/os-release')) return false
  return /^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))
}

/** The path of a browser, installed first where that is possible without asking. */
export function ensureBrowser() {
  try {
    return findBrowser()
  } catch (missing) {
    if (process.env.BRISEL_BROWSER || !isDebianRoot() || !installBrowser()) {
      console.error(missing.message)
      process.exit(1)
    }
    return findBrowser()
  }
}

function installBrowser() {
  console.log('Installing Chromium…')
  const quiet = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  }
  const install = (...names) => run('apt-get', ['install', '-y', '-qq', ...names], quiet)
  run('apt-get', ['update', '-qq'], quiet)
  const isInstalled = install('chromium')
  // A bare system draws boxes for emoji, and for Japanese, Chinese and Korean.
  if (isInstalled) install('fonts-noto-color-emoji', 'fonts-droid-fallback')
  return isInstalled
}
