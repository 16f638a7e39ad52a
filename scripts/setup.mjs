// What both commands need before they can begin: the packages and a browser. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  statfsSync,
  statSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { distribution, findBrowser } from '../shell/browser/find-browser.mjs'

export const root = resolve(fileURLToPath(import.meta.url), '../..')
export const vite = join(root, 'node_modules/vite/bin/vite.js')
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

/** npm's own list of what it has installed. It also writes one when it has left some out. */
const installed = join(root, 'node_modules/.package-lock.json')

/** A built app takes as much. */
const ROOM_BYTES = 32 * 1024 * 1024

function isDiskFull() {
  const { bavail, bsize } = statfsSync(root)
  return bavail * bsize < ROOM_BYTES
}

/** Where the lock file is newer, it may still name the same. Packages for other systems are never there. */
function areInstalled() {
  if (!existsSync(installed)) return false
  const lock = join(root, 'package-lock.json')
  if (statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return true
  const [there, { '': _own, ...wanted }] = [installed, lock].map(packagesIn)
  return Object.entries(wanted).every(([path, { version, optional, devOptional }]) =>
    there[path] ? there[path].version === version : Boolean(optional || devOptional),
  )
}

function packagesIn(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).packages
  } catch {
    return {}
  }
}

/** What was installed or built here by root, or by somebody else, is theirs. */
function stopWhereOthersWrote() {
  const made = ['node_modules', 'dist', '.cache'].map((name) => join(root, name)).filter(existsSync)
  const below = made.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)))
  const foreign = [root, ...made, ...below].find((path) => !canWrite(path))
  if (!foreign) return
  const { uid } = statSync(foreign)
  console.error(
    `${foreign} belongs to ${uid === 0 ? 'root' : `another user (${uid})`}, and can't be renewed. ` +
      `Make the folder yours, then try again:\n\n  sudo chown -R "$(id -u)" "${root}"\n`,
  )
  process.exit(1)
}

function canWrite(path) {
  try {
    accessSync(path, constants.W_OK)
    return true
  } catch (error) {
    // A link that leads nowhere is in nobody's way.
    return error.code === 'ENOENT'
  }
}

/**
 * Installs the packages of the lock file unless they stand there already. That begins by removing those that are
 * there, so it is done only where it has to be.
 */
export function ensurePackages({ toBuild = true } = {}) {
  const isReady = areInstalled()
  if (isReady && !toBuild) return
  stopWhereOthersWrote()
  if (isReady && canBuild()) return
  console.log('Installing packages. This needs the network…')
  const quiet = ['--no-audit', '--no-fund', '--loglevel=error']
  // On a full disk it may cut files off and not notice.
  if (!run('npm', ['ci', '--include=dev', ...quiet]) || isDiskFull()) {
    rmSync(installed, { force: true })
    giveUp('The packages could not be installed.')
  }
  if (!canBuild({ tells: true }))
    giveUp('The packages were installed, but the app can’t be built with them.')
}

/** Where packages were left out, for an older Node or in an odd environment, the build tool does not start. */
function canBuild({ tells = false } = {}) {
  const stdio = ['ignore', 'ignore', tells ? 'inherit' : 'ignore']
  return run(process.execPath, [vite, '--version'], { shell: false, stdio })
}

/** Ends with what could not be done, under the lines of whatever tried. */
export function giveUp(problem) {
  const why = isDiskFull() ? 'The disk is full: make room for 1 GB' : 'Look at the lines above'
  console.error(`${problem} ${why}, then try again.`)
  process.exit(1)
}

/** The path of a browser, installed first where that is possible without asking. */
export function ensureBrowser() {
  try {
    return findBrowser()
  } catch (missing) {
    const isAllowed = process.getuid?.() === 0 && distribution().isDebian
    if (process.env.BRISEL_BROWSER || !isAllowed || !installBrowser()) {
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
  if (isInstalled) install('fonts-noto-color-emoji', 'fonts-droid-fallback', 'fonts-nanum')
  return isInstalled
}
