/*
 * Turns what the host reports about updates into component state; each value is null until
 * something has been heard. The two update hooks listen for as long as their component is mounted,
 * while the support verdict is asked for once per mount.
 */
import { useEffect, useState } from 'react'
import { endAll } from '../../../lib/end-all'
import { onAnswer } from '../../../lib/on-answer'
import type { ShellUpdateSnapshot, UiUpdateStatus } from '../../../../shared/ipc-records'
import type { ShellSupportVerdict } from '../../../../shared/updates/shell-support'
import { host } from '../../../platform/host'
import { trackShellUpdatePhase } from '../../lib/analytics'

/** What the app's shell says of its own updates, newest first heard. */
export function useShellSnapshot(): ShellUpdateSnapshot | null {
  const [snapshot, setSnapshot] = useState<ShellUpdateSnapshot | null>(null)
  useEffect(() => {
    const show = (next: ShellUpdateSnapshot) => {
      setSnapshot(next)
      trackShellUpdatePhase(next)
    }
    // The same handler takes the one-off answer and the later reports, so a newer one simply
    // replaces what is shown, and each is also tracked.
    return endAll([
      onAnswer(host.getShellAutoUpdate(), show, () => undefined),
      host.onShellAutoUpdate(show),
    ])
  }, [])
  return snapshot
}

/** How far a newer page is on its way. */
export function usePageUpdate(): UiUpdateStatus | null {
  const [update, setUpdate] = useState<UiUpdateStatus | null>(null)
  useEffect(
    () =>
      host.onUpdateStatus((status) => {
        // A 'shell-available' status is passed over, so the page status heard before it stays in
        // place.
        if (status.phase !== 'shell-available') setUpdate(status)
      }),
    [],
  )
  return update
}

export function useShellSupport(): ShellSupportVerdict | null {
  const [verdict, setVerdict] = useState<ShellSupportVerdict | null>(null)
  useEffect(() => onAnswer(host.getShellSupport(), setVerdict), [])
  return verdict
}
