/*
 * Makes sure that uv is there before the server is installed with it. When none is found, it
 * downloads the install script, compares its digest with the pin, writes it to a private folder
 * and runs it. Then it looks for uv again, because a script that exits with 0 does not prove that
 * the binary is where the app searches.
 */
import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { BUILD_UV_INSTALL_SHA256 } from '../../../shared/build-channel.gen'
import { httpsGet } from '../../system/http-get'
import { resolveUv } from '../uv-paths'
import { withPrivateFolder } from './private-folder'
import { failure, type InstallRun, type StepOutcome } from './run'

const isWindows = process.platform === 'win32'

/**
 * The install script of the `uv` project. It is run only when its digest is the one that the build
 * pins; a build without a pin runs none.
 */
const scriptAddress = (): string =>
  (process.env['BRISEL_UV_INSTALL_HOST'] || 'https://astral.sh') +
  (isWindows ? '/uv/install.ps1' : '/uv/install.sh')
const pinnedDigest = (): string =>
  process.env['BRISEL_UV_INSTALL_SHA256'] || BUILD_UV_INSTALL_SHA256

/**
 * A failed request, another status and a wrong digest all give null, so the caller can't tell them
 * apart.
 */
async function fetchScript(): Promise<Buffer | null> {
  try {
    const { statusCode, body } = await httpsGet(scriptAddress(), 10_000, 60_000)
    const digest = createHash('sha256').update(body).digest('hex')
    return statusCode === 200 && digest === pinnedDigest().toLowerCase() ? body : null
  } catch {
    return null
  }
}

async function runInstallScript(run: InstallRun): Promise<boolean> {
  const script = await run.unlessCancelled(fetchScript())
  // Asks again, since a cancel may fall between two polls just as the script comes in.
  if (script === null || run.shouldAbort()) return false
  return withPrivateFolder('brisel-uv', async (folder) => {
    const path = join(folder, isWindows ? 'install.ps1' : 'install.sh')
    // Writes the same bytes that were hashed, with no second download in between.
    await writeFile(path, script, { mode: 0o600 })
    const { code } = isWindows
      ? await run.command('powershell', ['-NoProfile', '-ExecutionPolicy', 'Bypass', '-File', path])
      : await run.command('sh', [path])
    return code === 0
  })
}

export async function installUv(run: InstallRun): Promise<StepOutcome> {
  run.log('\n--- Checking for uv ---')
  const found = await resolveUv()
  if (found) {
    run.log(`uv found at ${found}.`)
    return 'done'
  }
  run.log('uv not found. Installing...')
  if (!(await runInstallScript(run))) return failure('Failed to install uv')
  const installed = await resolveUv()
  if (!installed) {
    run.log('ERROR: uv installation completed but binary not found.')
    return failure('uv installation failed')
  }
  run.log(`uv installed at ${installed}.`)
  return 'done'
}
