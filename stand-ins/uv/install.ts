import { randomBytes } from 'node:crypto'
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { writeWhole } from '../../node/files'
import type { Wheel } from './from-index'

export const SERVER = 'brisel-server'
/** What the stand-in server calls itself when nobody asks for a version. */
const NEWEST = '0.26.12.3.2'
const PYTHON = '3.13'

interface Installation {
  readonly requirement: string
  readonly tools: string
  readonly bin: string
  readonly flaw: 'silent' | 'unauthorized' | null
  /** What a package index has; without one the server is the one beside this program. */
  readonly wheel: Wheel | null
}

/**
 * Lays a tool out as the real one does, as far as the app reads it: an environment with its Python
 * version, a folder of metadata named after the version, and the program on the tool path.
 */
export async function installTool({ requirement, tools, bin, flaw, wheel }: Installation) {
  const version = wheel?.version ?? versionIn(requirement) ?? NEWEST
  const home = join(tools, SERVER)
  const packages = join(home, 'lib', `python${PYTHON}`, 'site-packages')
  const metadata = join(packages, `brisel_server-${version}.dist-info`)
  const agent = join(packages, 'vekko_agent-2.26.12.1.dist-info')
  await rm(home, { recursive: true, force: true })
  await mkdir(metadata, { recursive: true })
  await mkdir(agent, { recursive: true })
  const source = sourceOf(requirement)
  if (source) await writeFile(join(metadata, 'direct_url.json'), JSON.stringify(source))
  await writeFile(join(home, 'pyvenv.cfg'), `version_info = ${PYTHON}.1\nuv = 0.9.0\n`)
  await writeFile(join(home, 'version.txt'), `${version}\n`)
  for (const [path, content] of Object.entries(wheel?.files ?? {})) {
    await mkdir(dirname(join(packages, path)), { recursive: true })
    await writeFile(join(packages, path), content)
  }
  const flags = wheel?.flags ?? [`--release=${version}`]
  const program = join(home, 'bin', SERVER)
  await writeProgram(program, flaw ? [...flags, `--${flaw}`] : flags)
  await putOnPath(program, join(bin, SERVER))
  return version
}

export const versionIn = (requirement: string): string | null =>
  /==\s*([\w.]+)/.exec(requirement)?.[1] ?? null

export const versionOf = (home: string) =>
  readFile(join(home, 'version.txt'), 'utf8').then(
    (text) => text.trim() || null,
    () => null,
  )

/** A git requirement leaves a record of where it came from. */
function sourceOf(requirement: string) {
  const match = /git\+(\S+?)(?:@([^@/]+))?$/.exec(requirement)
  if (!match) return null
  const [, url = '', ref = 'main'] = match
  return {
    url,
    vcs_info: { vcs: 'git', requested_revision: ref, commit_id: randomBytes(20).toString('hex') },
  }
}

/**
 * On Windows a batch file takes the place of the link. Windows reads such files by an old set of letters,
 * without an ä or a あ, so what they start is named from their own folder on, or by the trial's variables.
 */
async function putOnPath(program: string, place: string) {
  await mkdir(dirname(place), { recursive: true })
  if (process.platform === 'win32') {
    const path = relative(dirname(place), program)
    await writeFile(`${place}.cmd`, `@"%~dp0${path}.cmd" %*\r\n`)
    return
  }
  await rm(place, { force: true })
  // A home may be copied to another place.
  await symlink(relative(dirname(place), program), place)
}

/**
 * The program's file keeps its name on every platform: the app knows its own server by it. It hands
 * over to Node without a shell in between, so that a signal reaches the server itself.
 */
async function writeProgram(path: string, flags: readonly string[]) {
  const script = join(dirname(fileURLToPath(import.meta.url)), 'brisel-server.js')
  const windows = process.platform === 'win32'
  const text = windows
    ? `@"%BRISEL_TRIAL_NODE%" "%BRISEL_TRIAL_PROGRAMS%\\brisel-server.js" ${flags.join(' ')} %*\r\n`
    : `#!/bin/sh\nexec ${quote(process.execPath)} ${quote(script)} ${flags.join(' ')} "$@"\n`
  await writeWhole(windows ? `${path}.cmd` : path, text, 0o755)
}

const quote = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`
