// Plain Node: `npm start` asks here before anything is installed or built.
import { accessSync, constants, existsSync, readFileSync, realpathSync, statSync } from 'node:fs'
import { basename, delimiter, join } from 'node:path'

const names =
  process.platform === 'win32'
    ? ['chrome.exe', 'msedge.exe']
    : ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const usualPlaces = {
  darwin: ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((variable) =>
    ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].map((path) =>
      join(process.env[variable] ?? '', path),
    ),
  ),
}

/** Other programs are larger. */
const SCRIPT_BYTES = 100_000

/** A browser named by a setting must exist; otherwise the first on PATH or in its usual place serves, a snap last. */
export function findBrowser(chosen = process.env.BRISEL_BROWSER) {
  if (chosen) {
    if (isProgram(chosen)) return chosen
    throw new Error(`There is no browser at ${chosen}. Correct BRISEL_BROWSER, or remove it.`)
  }
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const programs = [
    ...names.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...(usualPlaces[process.platform] ?? []),
  ].filter(isProgram)
  const found = programs.find((program) => !isSnap(program)) ?? programs[0]
  if (found) return found
  throw new Error(`${advice()}, or set BRISEL_BROWSER to its path.`)
}

function advice() {
  const { isUbuntu, isDebian } = distribution()
  if (isUbuntu) return 'Brisel needs Chrome or Edge: install one'
  return `Brisel needs Chromium, Chrome or Edge: ${isDebian ? 'run “sudo apt install chromium”' : 'install one'}`
}

/** Both with those that are made from them. Only Debian has Chromium as a package of its own. */
export function distribution() {
  const file = '/etc/os-release'
  const about = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const isUbuntu = /^ID(_LIKE)?=.*ubuntu/m.test(about)
  return { isUbuntu, isDebian: !isUbuntu && /^ID(_LIKE)?=.*debian/m.test(about) }
}

/**
 * Ubuntu's own Chromium. It may use no folder of the home that begins with a dot, and the app's does. Its program is
 * a link to the one that starts all snaps, or a script that calls that link.
 */
export function isSnap(program) {
  if (process.platform !== 'linux') return false
  try {
    const real = realpathSync(program)
    if (basename(real) === 'snap') return true
    return statSync(real).size < SCRIPT_BYTES && readFileSync(real, 'utf8').includes('/snap/bin/')
  } catch {
    return false
  }
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
