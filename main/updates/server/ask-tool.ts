import { execFile } from 'node:child_process'
import { startable } from '../../../node/programs'
import { proxyEnvironment } from '../../../node/proxy'
import { getEnvPath } from '../../server/uv-paths'
import { BRISEL_SERVER_REPO, VEKKO_REPO } from '../../server/server-source'
import { isFullCommitSha, parseLsRemote } from './server-logic'

const TIMEOUT_MS = 10_000

/** What a program prints, or null when it fails or is silent for too long. */
async function ask(program: string, programArgs: readonly string[]): Promise<string | null> {
  const { file, args, options } = startable(program, programArgs)
  const env = {
    ...process.env,
    ...(await proxyEnvironment()),
    PATH: getEnvPath(),
    // Nobody is there to type a password.
    GIT_TERMINAL_PROMPT: '0',
  }
  return new Promise((resolve) => {
    const surroundings = { env, timeout: TIMEOUT_MS, windowsHide: true }
    execFile(file, args, { ...options, ...surroundings }, (error, stdout) =>
      resolve(error ? null : stdout),
    )
  })
}

/** Where `uv` says that its tools are. Without colours, which would be part of the path. */
export const uvToolsDir = async (uv: string): Promise<string | null> =>
  (await ask(uv, ['tool', 'dir', '--color', 'never']))?.trim() || null

/** The commit at which a ref stands on a server, or null when that doesn't answer. */
async function lsRemote(repository: string, ref: string): Promise<string | null> {
  if (isFullCommitSha(ref)) return ref.toLowerCase()
  const listed = await ask('git', ['ls-remote', '--', repository, ref, `${ref}^{}`])
  return listed === null ? null : parseLsRemote(listed, ref)
}

export const serverHead = (ref: string): Promise<string | null> => lsRemote(BRISEL_SERVER_REPO, ref)
export const agentHead = (ref: string): Promise<string | null> => lsRemote(VEKKO_REPO, ref)
