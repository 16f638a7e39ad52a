/** Newer versions of the page, the server and the shell, as far as they are on their way. */
import type { ShellUpdateSnapshot, UiUpdateStatus } from '../../../../shared/ipc-records'
import { SHELL_DOWNLOAD_PAGE } from '../../../../shared/release-feed'
import { restartUnderway } from '../../../../shared/update-banner'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { settingsPlace } from '../settings-dialog'

const updateStatus = createStore<UiUpdateStatus | null>(null)
/** A newer installer, which the person runs. */
export const shellUpdate = createStore<Awaited<ReturnType<typeof host.getShellUpdate>>>(null)
/** How far the shell's own updater is. */
export const shellAutoUpdate = createStore<ShellUpdateSnapshot | null>(null)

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
  void host.openExternal(address || shellUpdate.get()?.downloadUrl || SHELL_DOWNLOAD_PAGE)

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
  const ends = [
    host.onShellAutoUpdate(shellAutoUpdate.set),
    host.onUpdateStatus((status) => {
      if (status.phase === 'shell-available') shellUpdate.set(status)
      else updateStatus.set(status)
    }),
    updateStatus.subscribe(closeForRestart),
    shellAutoUpdate.subscribe(closeForRestart),
  ]
  return () => {
    for (const end of ends) end()
  }
}
