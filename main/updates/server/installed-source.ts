/** What the installed server's own files tell: which Python it runs on, and where it came from. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { parseVcsInfo, type VcsInfo } from './server-logic'

type Distribution = 'brisel_server' | 'vekko_agent'

/** Where `uv` keeps its tools on this platform. Some versions keep them elsewhere, and tell it if asked. */
export function usualToolsFolder(): string {
  const { UV_TOOL_DIR, XDG_DATA_HOME, APPDATA } = process.env
  if (UV_TOOL_DIR) return UV_TOOL_DIR
  if (XDG_DATA_HOME) return join(XDG_DATA_HOME, 'uv', 'tools')
  return process.platform === 'win32'
    ? join(APPDATA || join(homedir(), 'AppData', 'Roaming'), 'uv', 'data', 'tools')
    : join(homedir(), '.local', 'share', 'uv', 'tools')
}

export const serverEnvironmentIn = (tools: string): string => join(tools, 'brisel-server')

function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

/** A server that can't be read is told like one that isn't there, so that it can be repaired. */
function textOf(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}

function packagesFolder(environment: string): string | null {
  const libraries = join(environment, 'lib')
  const folders = [
    join(environment, 'Lib', 'site-packages'),
    ...namesIn(libraries).map((name) => join(libraries, name, 'site-packages')),
  ]
  return folders.find((folder) => existsSync(folder)) ?? null
}

/** An installed distribution's folder of metadata, which is named after its version. */
function findMetadata(distribution: Distribution, tools: string) {
  const packages = packagesFolder(serverEnvironmentIn(tools))
  if (packages === null) return null
  const form = new RegExp(`^${distribution}-(.*)\\.dist-info$`)
  const name = namesIn(packages).find((entry) => form.test(entry))
  return name ? { folder: join(packages, name), version: form.exec(name)?.[1] || null } : null
}

/** The list of tools names the server alone: only here the agent's version can be read. */
export const installedAgentVersion = (tools: string): string | null =>
  findMetadata('vekko_agent', tools)?.version ?? null

/** The commit that a distribution was installed from, or null for one from the package index. */
export function readVcsInfo(
  distribution: Distribution,
  tools: string | null = null,
): VcsInfo | null {
  const metadata = findMetadata(distribution, tools ?? usualToolsFolder())
  return metadata && parseVcsInfo(textOf(join(metadata.folder, 'direct_url.json')))
}

/** The Python that the server's environment was made with, or null where that can't be told. */
export function readInterpreter(tools: string): readonly [major: number, minor: number] | null {
  const settings = textOf(join(serverEnvironmentIn(tools), 'pyvenv.cfg'))
  const [, major, minor] = /version_info\s*=\s*(\d+)\.(\d+)/.exec(settings) ?? []
  return major && minor ? [Number(major), Number(minor)] : null
}
