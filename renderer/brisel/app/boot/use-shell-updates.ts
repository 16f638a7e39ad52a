import { useEffect, useState } from 'react'
import type { ShellUpdateSnapshot, UiUpdateStatus } from '../../../../shared/ipc-records'
import type { ShellSupportVerdict } from '../../../../shared/updates/shell-support'
import { host } from '../../../platform/host'
import { trackShellUpdatePhase } from '../../lib/analytics'

/** What the app's shell says of its own updates, newest first heard. */
export function useShellSnapshot(): ShellUpdateSnapshot | null {
  const [snapshot, setSnapshot] = useState<ShellUpdateSnapshot | null>(null)
  useEffect(() => {
    let isMounted = true
    const show = (next: ShellUpdateSnapshot) => {
      if (!isMounted) return
      setSnapshot(next)
      trackShellUpdatePhase(next)
    }
    host.getShellAutoUpdate().then(show, () => undefined)
    const end = host.onShellAutoUpdate(show)
    return () => {
      isMounted = false
      end()
    }
  }, [])
  return snapshot
}

/** How far a newer page is on its way. */
export function usePageUpdate(): UiUpdateStatus | null {
  const [update, setUpdate] = useState<UiUpdateStatus | null>(null)
  useEffect(
    () =>
      host.onUpdateStatus((status) => {
        if (status.phase !== 'shell-available') setUpdate(status)
      }),
    [],
  )
  return update
}

export function useShellSupport(): ShellSupportVerdict | null {
  const [verdict, setVerdict] = useState<ShellSupportVerdict | null>(null)
  useEffect(() => {
    let isMounted = true
    void host.getShellSupport().then((answer) => {
      if (isMounted) setVerdict(answer)
    })
    return () => {
      isMounted = false
    }
  }, [])
  return verdict
}
