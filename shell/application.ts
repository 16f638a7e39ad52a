import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, posix, win32 } from 'node:path'
import { fileURLToPath } from 'node:url'
import { CHANNELS } from '../shared/updates/channels'

/** What the entry may ask before anything else runs: which build this is and where its data lives. */

/** The folder that holds `package.json`, `bin` and `dist`, in a checkout and in an installed build. */
export const appPath = rootAbove(dirname(fileURLToPath(import.meta.url)))

/** A release puts this file beside what it built; a checkout never has it. */
export const isPackaged = existsSync(join(appPath, 'dist/packaged.json'))

/** Whether our own scripts started a checkout: the second sign, beside `isPackaged`, of such a run. */
export const defaultApp = !isPackaged

/** Both signs must agree on a development run, so that renaming a release does not make one. */
export function isPackagedRun(signs: {
  readonly isPackaged: boolean
  readonly defaultApp?: boolean
}): boolean {
  return signs.isPackaged || signs.defaultApp !== true
}

/** What a release ships beside its code. */
export const resourcesPath = join(appPath, 'resources')

/** Starts the app without arguments. */
export const executablePath = join(
  appPath,
  'bin',
  process.platform === 'win32' ? 'brisel.cmd' : 'brisel',
)

export const appVersion = readVersion(join(appPath, 'package.json'))

function rootAbove(folder: string): string {
  if (existsSync(join(folder, 'package.json')) || dirname(folder) === folder) return folder
  return rootAbove(dirname(folder))
}

function readVersion(file: string): string {
  const { version } = JSON.parse(readFileSync(file, 'utf8')) as { readonly version: string }
  return version
}

/** Whether the app was started with this switch: `--name`, `-name` or `--name=value`. */
export function hasSwitch(name: string, args: readonly string[] = process.argv.slice(2)): boolean {
  const end = args.indexOf('--')
  return args
    .slice(0, end === -1 ? undefined : end)
    .some((arg) => /^--?([^=]+)/.exec(arg)?.[1] === name)
}

// --- Folders ---------------------------------------------------------------------------------

/** Folders that carry the app's name. */
type OwnFolder = 'userData' | 'sessionData' | 'logs' | 'crashDumps'
type FolderName = OwnFolder | 'home' | 'downloads' | 'temporary'

interface Place {
  readonly platform: NodeJS.Platform
  readonly env: NodeJS.ProcessEnv
  readonly home: string
}

const here: Place = { platform: process.platform, env: process.env, home: homedir() }

let name: string = CHANNELS.prod.appName
const moved = new Map<'userData' | 'sessionData', string>()
let inUse = false

export const applicationName = (): string => name

/** The name also names the folders of the app's data, so it must be set before one is read. */
export function setApplicationName(wanted: string): void {
  refuseWhenInUse()
  name = wanted
}

export function setFolder(folder: 'userData' | 'sessionData', path: string): void {
  refuseWhenInUse()
  moved.set(folder, path)
}

/** Where this platform keeps things of this kind. The folder may not exist yet. */
export function folderPath(folder: FolderName): string {
  if (folder === 'home') return here.home
  if (folder === 'temporary') return tmpdir()
  // A trial of the app has a home of its own, where nobody looks for what they saved.
  if (folder === 'downloads') return process.env.BRISEL_DOWNLOADS || downloadsFolder(here)
  inUse = true
  const userData = moved.get('userData')
  if (folder === 'sessionData') return moved.get('sessionData') ?? folderPath('userData')
  return ownFolder(folder, name, here, userData)
}

function refuseWhenInUse(): void {
  if (inUse) throw new Error('The folders of the app are in use and can no longer be moved.')
}

/** Where an app of this name keeps its own data, unless its user data was moved. */
export function ownFolder(
  folder: Exclude<OwnFolder, 'sessionData'>,
  app: string,
  { platform, env, home }: Place,
  movedUserData?: string,
): string {
  const path = platform === 'win32' ? win32 : posix
  const base = {
    win32: env.APPDATA || path.join(home, 'AppData', 'Roaming'),
    darwin: path.join(home, 'Library', 'Application Support'),
    other: env.XDG_CONFIG_HOME || path.join(home, '.config'),
  }[platform === 'win32' || platform === 'darwin' ? platform : 'other']
  const userData = movedUserData ?? path.join(base, app)
  if (folder === 'userData') return userData
  if (folder === 'crashDumps') return path.join(userData, 'Crashpad')
  return platform === 'darwin' && movedUserData === undefined
    ? path.join(home, 'Library', 'Logs', app)
    : path.join(userData, 'logs')
}

/** On Linux a person may have named the folder in their own language. */
export function downloadsFolder({ platform, env, home }: Place): string {
  const usual = join(home, 'Downloads')
  if (platform === 'win32' || platform === 'darwin') return usual
  try {
    const file = join(env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs')
    const chosen = /^XDG_DOWNLOAD_DIR="(.*)"$/m.exec(readFileSync(file, 'utf8'))?.[1]
    const path = chosen?.replace(/^\$HOME\/?/, `${home}/`)
    // A setting that names the home folder itself means that there is no such folder.
    return path && posix.resolve(path) !== posix.resolve(home) ? path : usual
  } catch {
    return usual
  }
}
