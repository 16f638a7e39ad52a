import { runCommand } from '../../server/install/command'
import { packageIndexEnvironment } from '../../server/install/latest-release'
import { withUvOverrides } from '../../server/install/overrides'
import { lockedServerInstallArgs } from '../../server/install/server-release-install'
import { areInstallationsEnding } from '../../server/installer'
import { forgetServerCapability } from '../../server/launch/server-capability'
import { withServerLifecycle } from '../../server/server-lifecycle'
import { getInstallSpec } from '../../server/server-source'
import { inspectInstalledVersion, PYTHON_RANGE } from '../../server/uv-paths'
import { messageOf } from '../../../node/fetch-error'
import { proxyEnvironment } from '../../../node/proxy'
import { readVcsInfo } from './installed-source'
import { noteProgress, type ServerRelease } from './replaced-server'

const INSTALL_TIMEOUT_MS = 180_000
/** The release script's word that all is as it was. */
const NOTHING_CHANGED = 2

export interface InstallResult {
  readonly ok: boolean
  readonly stderr: string
  /** The server that was there still is. After any other failure it may be damaged. */
  readonly unchanged: boolean
}

/** Replaces the installed server. No server starts meanwhile, and the one that runs was stopped before. */
export async function installRelease(
  uv: string,
  release: ServerRelease,
  { keepReplaced = false } = {},
): Promise<InstallResult> {
  const run = (installArgs: readonly string[], env = {}) =>
    runUv(uv, () => lockedServerInstallArgs(uv, installArgs, { keepReplaced }), env)
  const options = ['--force', '--reinstall', '--python', PYTHON_RANGE]
  if (release.from === 'index') {
    const requirement = release.version ? `brisel-server==${release.version}` : 'brisel-server'
    return run(['tool', 'install', ...options, requirement], packageIndexEnvironment())
  }
  const spec = getInstallSpec({ briselRef: release.brisel, vekkoRef: release.vekko })
  return withUvOverrides(spec.overrides, (env) =>
    run(['tool', 'install', spec.package, ...options], env),
  )
}

function runUv(
  uv: string,
  installArgs: () => readonly string[],
  env: Readonly<Record<string, string>>,
): Promise<InstallResult> {
  return withServerLifecycle(async () => {
    let args: readonly string[]
    try {
      args = installArgs()
    } catch (error) {
      return { ok: false, stderr: messageOf(error), unchanged: true }
    }
    forgetServerCapability()
    const deadline = performance.now() + INSTALL_TIMEOUT_MS
    const { code, stderr } = await runCommand(uv, args, {
      env: { ...(await proxyEnvironment()), UV_PYTHON_PREFERENCE: 'only-managed', ...env },
      onOutput: () => {},
      onStart: (installer) => noteProgress({ installer }),
      shouldAbort: () => areInstallationsEnding() || performance.now() > deadline,
    })
    const isScript = !process.env['BRISEL_SERVER_PACKAGE']
    return { ok: code === 0, stderr, unchanged: isScript && code === NOTHING_CHANGED }
  })
}

/**
 * Installs the same release again, from where it came. A name alone would bring the newest stable one: a
 * step back for whoever follows the candidates.
 */
export async function reinstallFromSource(
  uv: string,
  tools: string | null,
): Promise<InstallResult> {
  const installed = readVcsInfo('brisel_server', tools)
  if (installed) {
    const vekko = readVcsInfo('vekko_agent', tools)?.commit ?? 'main'
    return installRelease(uv, { from: 'git', brisel: installed.commit, vekko })
  }
  const { version } = await inspectInstalledVersion(uv)
  return installRelease(uv, { from: 'index', version })
}
