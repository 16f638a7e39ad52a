/** Newer versions of the page, the server and the shell, as far as they are on their way. */
import { endAll } from '../../../lib/end-all'
import { diagnostic } from '../../../../shared/diagnostics'
import type { ShellUpdateSnapshot } from '../../../../shared/ipc-records'
import { SHELL_DOWNLOAD_PAGE } from '../../../../shared/updates/release-feed'
import {
  deriveUpdateBanner,
  restartUnderway,
  type PageUpdate,
  type UpdateBanner,
} from '../../../../shared/updates/update-banner'
import { useTexts } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { openAddress } from '../../../lib/open-address'
import { readStored, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { settingsPlace } from '../settings-dialog'

const SCOPE = 'renderer.brisel.App'
const PUT_AWAY_KEY = 'shellUpdateDismissedVersion'

/** A newer page or server. */
export const updateStatus = createStore<PageUpdate | null>(null)
/** A newer installer, which the person runs. */
export const shellUpdate = createStore<Awaited<ReturnType<typeof host.getShellUpdate>>>(null)
/** How far the shell's own updater is. */
export const shellAutoUpdate = createStore<ShellUpdateSnapshot | null>(null)

/** The same for people: why it failed stands in the page's language. */
export function useShellAutoUpdate(): ShellUpdateSnapshot | null {
  const snapshot = useStore(shellAutoUpdate)
  return snapshot?.errorMessage
    ? { ...snapshot, errorMessage: readable(snapshot.errorMessage) }
    : snapshot
}

/** The outcome shows in the next snapshot. */
async function show(asked: Promise<ShellUpdateSnapshot>): Promise<void> {
  const snapshot = await asked.catch(() => null)
  if (snapshot) shellAutoUpdate.set(snapshot)
}

export const downloadShellAutoUpdate = (): Promise<void> => show(host.downloadShellAutoUpdate())
export const retryShellAutoUpdate = (): Promise<void> => show(host.checkShellAutoUpdate())
export async function installShellAutoUpdate(): Promise<void> {
  await host.installShellAutoUpdate().catch(() => false)
}

export const downloadShellUpdate = (address?: string): void =>
  openAddress(address || shellUpdate.get()?.downloadUrl || SHELL_DOWNLOAD_PAGE)

const putAwayVersion = createStore(readStored(PUT_AWAY_KEY) ?? '')

/** Until there is a newer one, the person hears no more of this installer. */
export function dismissShellUpdate(): void {
  const version = shellUpdate.get()?.version
  if (!version) return
  writeStored(PUT_AWAY_KEY, version)
  putAwayVersion.set(version)
}

let isApplying = false

interface WantedUpdate {
  readonly version: string | undefined
  /** Before the server is stopped, the person is asked. */
  readonly serverUpdate: boolean
}

/** Ends with a new page in this one's place, unless the person calls it off or it fails. */
export async function restartForUpdate({ version, serverUpdate }: WantedUpdate): Promise<void> {
  diagnostic(SCOPE, 'INFO', 'ui_update_install_clicked_applying_update')
  if (isApplying) return diagnostic(SCOPE, 'INFO', 'ui_update_already_applying_skipping')
  isApplying = true
  const before = updateStatus.get()
  const showWork = () => updateStatus.set({ phase: 'downloading', version })
  if (!serverUpdate) showWork()
  const outcome = await host.applyUpdate({ onProceed: showWork }).catch((error: unknown) => {
    diagnostic(SCOPE, 'ERROR', 'ui_update_applyupdate_failed', error)
    return false as const
  })
  diagnostic(SCOPE, 'INFO', 'ui_update_applyupdate_result')
  if (outcome === true) return
  isApplying = false
  updateStatus.set(outcome === 'cancelled' ? before : { phase: 'error', version })
}

function applyOffered(): Promise<void> {
  const offer = updateStatus.get()
  return restartForUpdate({
    version: offer && 'version' in offer ? offer.version : undefined,
    serverUpdate: offer?.phase === 'available' && offer.serverUpdate === true,
  })
}

function actOnShellUpdate(): void {
  const snapshot = shellAutoUpdate.get()
  if (snapshot?.phase === 'available') void downloadShellAutoUpdate()
  else if (snapshot?.phase === 'ready-to-install') void installShellAutoUpdate()
  else if (snapshot?.phase !== 'failed') return
  else if (snapshot.recoverable) void retryShellAutoUpdate()
  else openAddress(SHELL_DOWNLOAD_PAGE)
}

export function actOnUpdate(action: UpdateBanner['action']): void {
  if (action === 'apply-ota') void applyOffered()
  else if (action === 'download-installer') downloadShellUpdate()
  else if (action === 'shell-auto') actOnShellUpdate()
}

/** The one update that matters most. */
export function useUpdateBanner(): UpdateBanner | null {
  const t = useTexts('app')
  const offer = useStore(shellUpdate)
  const isPutAway = useStore(putAwayVersion) === offer?.version
  const shellManual =
    offer && !isPutAway
      ? { version: offer.version, debInstaller: host.getPlatform() === 'linux' }
      : null
  const states = { shellAuto: useShellAutoUpdate(), shellManual, ota: useStore(updateStatus) }
  return deriveUpdateBanner(states, t)
}

/** The settings would stand in the way of the restart that somebody began there. */
function closeForRestart(): void {
  const states = { ota: updateStatus.get(), shellAuto: shellAutoUpdate.get() }
  if (restartUnderway(states)) settingsPlace.set(null)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchAppUpdates(): () => void {
  void show(host.getShellAutoUpdate())
  host.getShellUpdate().then(
    (offer) => offer && shellUpdate.set(offer),
    () => undefined,
  )
  return endAll([
    host.onShellAutoUpdate(shellAutoUpdate.set),
    host.onUpdateStatus((status) => {
      if (status.phase === 'shell-available') shellUpdate.set(status)
      else updateStatus.set(status)
    }),
    updateStatus.subscribe(closeForRestart),
    shellAutoUpdate.subscribe(closeForRestart),
  ])
}
