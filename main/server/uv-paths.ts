import { execFile, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { briselHome, buildKind } from '../home/brisel-home'
import { AWAY_FROM_STRANGERS, startable } from '../../node/programs'
import { parseInstalledVersion } from './install/versions'
import { readTextOf } from '../../node/files'
import { killTree } from '../../node/process-tree'
import { replaceFileSync } from '../../node/write-file-atomic'

/**
 * Where `uv` and the installed server are, and which PATH our child processes get. Installer, server
 * start and updater all ask here, so that they agree on one `uv` and one server.
 */
export const PYTHON_MIN = [3, 12] as const
export const PYTHON_MAX_EXCL = [3, 14] as const
export const PYTHON_RANGE = `>=${PYTHON_MIN.join('.')},<${PYTHON_MAX_EXCL.join('.')}`

/** A PATH inherited from a graphical launch may lack what package managers add to it. */
const EXTRA_UV_BIN_DIRS = [
  '/opt/homebrew/bin',
  '/usr/local/bin',
  '/opt/local/bin',
  '/home/linuxbrew/.linuxbrew/bin',
]

const isWindows = process.platform === 'win32'
const program = (name: string): string => (isWindows ? `${name}.exe` : name)

export const getLocalBin = (): string => join(homedir(), '.local', 'bin')
export const briselUvToolDir = (): string => join(briselHome(), 'uv', 'tools')
export const briselUvBinDir = (): string => join(briselHome(), 'uv', 'bin')

/** Every build kind but production keeps its own tools, so that none replaces another's server. */
export function applyChannelUvIsolation(): void {
  if (buildKind() === 'prod') return
  process.env['UV_TOOL_DIR'] ||= briselUvToolDir()
  process.env['UV_TOOL_BIN_DIR'] ||= briselUvBinDir()
}

// --- PATH ------------------------------------------------------------------------------------

const SHELL_PATH_MARKER = '__brisel_shell_path__'
const SHELL_TIMEOUT_MS = 3000
const SHELL_HARD_LIMIT_MS = 4000

/** Undefined until it was asked for; null when there is none. */
let loginShellPath: string | null | undefined

function askLoginShell(): Promise<string | null> {
  const shell = process.env['SHELL'] || '/bin/sh'
  const list = basename(shell) === 'fish' ? '(string join : $PATH)' : '"$PATH"'
  const command = `printf '%s%s\\n' ${SHELL_PATH_MARKER} ${list}`
  return new Promise((resolve) => {
    // In a session of its own: an interactive shell would take the terminal that the app runs in.
    const child = spawn(shell, ['-ilc', command], {
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    let output = ''
    child.stdout.setEncoding('utf8')
    child.stdout.on('data', (text: string) => {
      output += text
      const path = printedPath(output)
      // What the start files leave in the background may hold the output open for as long as it runs.
      if (path !== null) resolve(path)
    })
    // It may also ignore the gentle signal, or wait for input.
    const limit = setTimeout(() => void killTree(child, 'SIGKILL'), SHELL_TIMEOUT_MS)
    child.on('error', () => resolve(null))
    child.on('close', () => {
      clearTimeout(limit)
      resolve(null)
    })
  })
}

/** Only a whole line counts. */
const printedPath = (output: string): string | null =>
  /^(.+?)\r?\n/.exec(output.split(SHELL_PATH_MARKER).slice(1).at(-1) ?? '')?.[1]?.trim() || null

const shellPathFile = (): string => join(briselHome(), '.shell_path')

/** Some shells take longer than anybody waits, and all of them do while the machine wakes up. */
function pathOfEarlierStart(): string | null {
  try {
    return readTextOf(shellPathFile())
  } catch {
    return null
  }
}

function rememberShellPath(path: string): void {
  if (path === pathOfEarlierStart()) return
  try {
    replaceFileSync(shellPathFile(), path)
  } catch {
    // The shell is asked at each start anyway.
  }
}

/** Learns the PATH of the person's login shell. Never rejects, and never takes more than 4 s. */
export async function primeLoginShellPath(): Promise<void> {
  if (loginShellPath !== undefined) return
  if (isWindows) {
    loginShellPath = null
    return
  }
  const tooLate = new AbortController()
  const limit = sleep(SHELL_HARD_LIMIT_MS, null, { signal: tooLate.signal, ref: false })
  const path = await Promise.race([askLoginShell(), limit])
  tooLate.abort()
  if (path !== null) rememberShellPath(path)
  loginShellPath ??= path ?? pathOfEarlierStart()
}

/** @internal */
export function resetLoginShellPathCache(): void {
  loginShellPath = undefined
}

/** The PATH of every child process that runs `uv`, `git`, the server or a coding tool. */
export function getEnvPath(): string {
  const folders = [
    process.env['UV_TOOL_BIN_DIR'],
    getLocalBin(),
    join(homedir(), '.cargo', 'bin'),
    loginShellPath,
    process.env['PATH'],
    // Last, so that the person's own order holds.
    ...(isWindows ? [] : EXTRA_UV_BIN_DIRS),
  ]
  return folders.filter(Boolean).join(delimiter)
}

// --- Finding programs ------------------------------------------------------------------------

const firstExisting = (paths: readonly string[]): string | null =>
  paths.find((path) => existsSync(path)) ?? null

export const getBriselServerBinary = (): string =>
  join(process.env['UV_TOOL_BIN_DIR'] || getLocalBin(), program('brisel-server'))

/** Where the installed server may be; the first that exists holds. */
export function briselServerBinCandidates(
  platform: NodeJS.Platform = process.platform,
  localAppData = process.env['LOCALAPPDATA'],
): readonly string[] {
  const binary = getBriselServerBinary()
  if (platform !== 'win32') return [binary]
  const global = localAppData && buildKind() === 'prod'
  return [
    binary,
    // A tool may also be installed as a batch file.
    join(dirname(binary), 'brisel-server.cmd'),
    ...(global ? [join(localAppData, 'bin', 'brisel-server.exe')] : []),
  ]
}

/**
 * The installed server. A release also takes one from the person's PATH, where `uv` was told to put
 * its programs elsewhere; the other build kinds would find the release's server there.
 */
export async function getBriselServerBin(kind = buildKind()): Promise<string | null> {
  const found = firstExisting(briselServerBinCandidates())
  return found === null && kind === 'prod' ? findOnPath('brisel-server') : found
}

export function findUv(): string | null {
  const home = homedir()
  const localAppData = process.env['LOCALAPPDATA']
  return firstExisting([
    join(getLocalBin(), program('uv')),
    ...(isWindows ? [join(home, 'scoop', 'shims', 'uv.exe')] : []),
    ...(isWindows && localAppData
      ? [
          join(localAppData, 'bin', 'uv.exe'),
          join(localAppData, 'Microsoft', 'WinGet', 'Links', 'uv.exe'),
        ]
      : []),
    join(home, '.cargo', 'bin', program('uv')),
    ...(isWindows ? [] : EXTRA_UV_BIN_DIRS.map((folder) => join(folder, 'uv'))),
  ])
}

/** Beside a batch file npm puts a shell script of the same name, which Windows lists first and cannot start. */
export const placeAmong = (lines: readonly string[], isWindowsHere = isWindows): string | null =>
  (isWindowsHere && lines.find((line) => /\.(?:exe|cmd)$/i.test(line))) ||
  (lines.find(Boolean) ?? null)

/** The first place of a command on our PATH. The name is never part of a script's text. */
export function findOnPath(command: string): Promise<string | null> {
  const [file, args] = isWindows
    ? (['where', [command]] as const)
    : (['/bin/sh', ['-c', 'command -v "$1"', '--', command]] as const)
  return new Promise((resolve) => {
    const env = { ...process.env, PATH: getEnvPath() }
    // The tool of Windows looks in the working folder, too.
    const options = { ...AWAY_FROM_STRANGERS, env, windowsHide: true }
    execFile(file, args, options, (error, stdout) => {
      const lines = stdout.split(/\r?\n/).map((line) => line.trim())
      resolve(error ? null : placeAmong(lines))
    })
  })
}

export const resolveUv = async (): Promise<string | null> => findUv() ?? (await findOnPath('uv'))

// --- What uv has installed -------------------------------------------------------------------

const VERSION_PROBE_ATTEMPTS = 2
const VERSION_PROBE_RETRY_DELAY_MS = 2000
const VERSION_PROBE_TIMEOUT_MS = 10_000

export type VersionProbe =
  | { readonly version: string }
  | { readonly version: null; readonly reason: string }

const firstLine = (text: string): string =>
  text
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean) ?? ''

function probeInstalledVersion(uv: string): Promise<VersionProbe> {
  return new Promise((resolve) => {
    const { file, args, options } = startable(uv, ['tool', 'list'])
    const surroundings = {
      env: { ...process.env, PATH: getEnvPath(), NO_COLOR: '1' },
      timeout: VERSION_PROBE_TIMEOUT_MS,
      windowsHide: true,
    }
    execFile(file, args, { ...options, ...surroundings }, (error, stdout, stderr) => {
      if (error) {
        const reason = `uv tool list failed: ${firstLine(stderr) || firstLine(error.message)}`
        resolve({ version: null, reason })
        return
      }
      const version = parseInstalledVersion(stdout)
      const reason = 'uv tool list does not list brisel-server'
      resolve(version === null ? { version, reason } : { version })
    })
  })
}

/** The version that `uv` reports. Asked twice: right after an install it may not list it yet. */
export async function inspectInstalledVersion(uv?: string | null): Promise<VersionProbe> {
  const tool = uv ?? (await resolveUv())
  if (!tool) return { version: null, reason: 'uv was not found' }
  let probe = await probeInstalledVersion(tool)
  for (let tries = 1; probe.version === null && tries < VERSION_PROBE_ATTEMPTS; tries += 1) {
    await sleep(VERSION_PROBE_RETRY_DELAY_MS)
    probe = await probeInstalledVersion(tool)
  }
  return probe
}
