import { existsSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import {
  BUILD_BRISEL_SERVER_CHANNEL,
  BUILD_BRISEL_SERVER_MIN_VERSION,
  BUILD_BRISEL_SERVER_REF,
  BUILD_VEKKO_REF,
} from '../../shared/build-channel.gen'
import { CHANNELS } from '../../shared/updates/channels'
import { appPath, isPackaged } from '../../shell/application'
import { buildKind } from '../home/brisel-home'

/** Where the server and its agent are installed from. Installer and updater both ask here. */
export const BRISEL_SERVER_REPO =
  process.env['BRISEL_SERVER_REPO'] || 'https://git.verdile.example/brisel-server.git'
export const VEKKO_REPO = process.env['VEKKO_REPO'] || 'https://git.verdile.example/vekko-agent.git'
const AGENT = 'vekko-agent'
const FALLBACK_MIN_VERSION = '0.1.10'

export type InstallChannel = 'pypi' | 'git'

/** The first that is given holds, even when it is blank; a blank value then means the fallback. */
const pick = (fallback: string, ...values: readonly (string | undefined)[]): string =>
  values.find(Boolean)?.trim() || fallback

/** A broken build kind counts as none here: it stops the app elsewhere. */
function readBuildKind(): ReturnType<typeof buildKind> | null {
  try {
    return buildKind()
  } catch {
    return null
  }
}

export function getChannel(): InstallChannel {
  const { env } = process
  const given = env['BRISEL_SERVER_CHANNEL'] || BUILD_BRISEL_SERVER_CHANNEL
  if (given) return given.toLowerCase() === 'pypi' ? 'pypi' : 'git'
  if ((env['BRISEL_SERVER_REF'] || BUILD_BRISEL_SERVER_REF).trim()) return 'git'
  const kind = readBuildKind()
  return kind === null || kind === 'dev' ? 'git' : 'pypi'
}

export const getMinServerVersion = (): string =>
  pick(
    FALLBACK_MIN_VERSION,
    process.env['BRISEL_SERVER_MIN_VERSION'],
    BUILD_BRISEL_SERVER_MIN_VERSION,
  )

export function getBriselRef(): string {
  const kind = readBuildKind()
  const ofKind = kind === null ? 'main' : CHANNELS[kind].serverRef
  return pick('main', process.env['BRISEL_SERVER_REF'], BUILD_BRISEL_SERVER_REF, ofKind)
}

export const getVekkoRef = (): string => pick('main', process.env['VEKKO_REF'], BUILD_VEKKO_REF)

export interface InstallSpec {
  /** What `uv tool install` is asked for. */
  readonly package: string
  /** Requirements that replace a source that the package pins. */
  readonly overrides: readonly string[]
  readonly channel: InstallChannel
}

/** Explicit refs ask for exact commits from git, whatever the channel. */
export function getInstallSpec(
  refs: { readonly briselRef?: string; readonly vekkoRef?: string } = {},
): InstallSpec {
  const { BRISEL_SERVER_PACKAGE: literal, VEKKO_PACKAGE: literalAgent } = process.env
  const channel = getChannel()
  if (literal) {
    return {
      package: literal,
      overrides: literalAgent ? [`${AGENT} @ ${literalAgent}`] : [],
      channel,
    }
  }
  if (channel === 'pypi' && !refs.briselRef && !refs.vekkoRef) {
    return { package: `brisel-server>=${getMinServerVersion()}`, overrides: [], channel }
  }
  const agentRef = refs.vekkoRef || getVekkoRef()
  return {
    package: `git+${BRISEL_SERVER_REPO}@${refs.briselRef || getBriselRef()}`,
    overrides: agentRef === 'main' ? [] : [`${AGENT} @ git+${VEKKO_REPO}@${agentRef}`],
    channel: 'git',
  }
}

/**
 * The server's source code, in an unpackaged run that has it: the folder that a setting names, or
 * the one beside the app's own.
 */
export function getDevServerDir(): string | null {
  if (isPackaged) return null
  const named = process.env['BRISEL_SERVER_DIR']
  const folder = named ? resolve(named) : join(dirname(appPath), 'brisel-server')
  return existsSync(join(folder, 'pyproject.toml')) ? folder : null
}

/** The server that came in the app's own package. A checkout and other releases leave it to the installer. */
export function getShippedServer(): string | null {
  const program = join(appPath, 'dist/node/brisel-server.js')
  return isPackaged && existsSync(program) ? program : null
}
