import { spawn } from 'node:child_process'
import { mkdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { appPath } from '../../../shell/application'
import { run, runPowerShell } from '../../../shell/os/run'
import { updaterError } from './update-settings'

/**
 * The steps that each system has of its own. They were written from its documentation and never run: the
 * app was tried on Linux alone, where the system's packages bring new shells.
 */
export interface StagedUpdate {
  /** At the very end of the app: it must not wait for anything. */
  readonly install: (restarts: boolean) => void
}
/** Looks who signed the file, and makes ready what can be while the app runs. */
export type StageUpdate = (file: string, publishers: readonly string[]) => Promise<StagedUpdate>

const unsigned = (file: string) =>
  updaterError('ERR_UPDATER_INVALID_SIGNATURE', `not signed by the application owner: ${file}`)

/** Goes on when the app has ended. */
function startDetached(command: string, args: readonly string[]): void {
  spawn(command, args, { detached: true, stdio: 'ignore', windowsHide: true })
    .on('error', () => {})
    .unref()
}

const SIGNER = `$signature = Get-AuthenticodeSignature -LiteralPath $env:BRISEL_INSTALLER
if ($signature.Status -eq 'Valid') {
  $signature.SignerCertificate.GetNameInfo([Security.Cryptography.X509Certificates.X509NameType]::SimpleName, $false)
}`

const stageForWindows: StageUpdate = async (file, publishers) => {
  const signer = await runPowerShell(SIGNER, { BRISEL_INSTALLER: file })
  if (!publishers.includes(signer?.output.trim() ?? '')) throw unsigned(file)
  return {
    install: (restarts) =>
      startDetached(file, ['--updated', '/S', ...(restarts ? ['--force-run'] : [])]),
  }
}

/** Waits for the app to end, and puts the old one back if the new one cannot take its place. */
const SWAP = `while kill -0 "$1" 2>/dev/null; do sleep 0.2; done
mv "$2" "$2.old" && { mv "$3" "$2" || { mv "$2.old" "$2"; exit 1; }; }
rm -rf "$2.old"
if [ "$4" = restart ]; then open "$2"; fi`

const stageForMac: StageUpdate = async (file) => {
  const app = /^.*?\.app(?=\/)/.exec(appPath)?.[0]
  if (!app) throw new Error('An app that was not installed is not supported by its updater')
  const folder = join(dirname(file), 'staged')
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder)
  await run(['ditto', '-x', '-k', file, folder])
  const staged = join(folder, app.slice(app.lastIndexOf('/') + 1))
  // What the running app demands of whoever calls itself by its name.
  const told = await run(['codesign', '--display', '--requirements', '-', app])
  const requirement = /designated => (.+)/.exec(`${told?.output}\n${told?.errors}`)?.[1]
  const verify = ['codesign', '--verify', '--deep', '--strict', `-R=${requirement}`, staged]
  if (!requirement || (await run(verify))?.code !== 0) throw unsigned(file)
  return {
    install: (restarts) =>
      startDetached('/bin/sh', [
        '-c',
        SWAP,
        'sh',
        String(process.pid),
        app,
        staged,
        restarts ? 'restart' : 'end',
      ]),
  }
}

export const stageUpdate: StageUpdate = (file, publishers) =>
  process.platform === 'win32' ? stageForWindows(file, publishers) : stageForMac(file, publishers)
