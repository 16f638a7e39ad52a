import { randomBytes } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { writeWhole } from '../files'

export const SERVER = 'brisel-server'
/** What the stand-in server calls itself when nobody asks for a version. */
const NEWEST = '0.26.12.3.2'
const PYTHON = '3.13'

interface Installation {
  readonly requirement: string
  readonly tools: string
  readonly bin: string
  readonly flaw: 'silent' | 'unauthorized' | null
}

/**
 * Lays a tool out as the real one does, as far as the app reads it: an environment with its Python
 * version, a folder of metadata named after the version, and the program on the tool path.
 */
export async function installTool({ requirement, tools, bin, flaw }: Installation) {
  const version = /==\s*([\w.]+)/.exec(requirement)?.[1] ?? NEWEST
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
  await mkdir(bin, { recursive: true })
  await writeProgram(join(bin, SERVER), [`--release=${version}`, ...(flaw ? [`--${flaw}`] : [])])
  return version
}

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
 * The program's file keeps its name on every platform: the app knows its own server by it. It hands
 * over to Node without a shell in between, so that a signal reaches the server itself.
 */
async function writeProgram(path: string, flags: readonly string[]) {
  const script = join(dirname(fileURLToPath(import.meta.url)), 'brisel-server.js')
  const windows = process.platform === 'win32'
  const text = windows
    ? `@"${process.execPath}" "${script}" ${flags.join(' ')} %*\r\n`
    : `#!/bin/sh\nexec ${quote(process.execPath)} ${quote(script)} ${flags.join(' ')} "$@"\n`
  await writeWhole(windows ? `${path}.cmd` : path, text, 0o755)
}

const quote = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`
