import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { agentLabel } from '../../state/store/server'

const LOOK_EVERY_MS = 1000
/** Most starts are over before anybody wonders. */
const SOON_MS = 4000
/** The first one after an installation may take minutes. */
const LONG_MS = 15_000

export interface ServerWait {
  readonly status: string
  /** Why it takes so long, once it does. */
  readonly reason?: string
}

/** What the welcome says while it waits for the local server. */
export function useServerWait(isWaiting: boolean): ServerWait | null {
  const t = useTexts('shell')
  const app = useTexts('app')
  const agent = useStore(agentLabel)
  const [pace, setPace] = useState<'quick' | 'slow' | 'very-slow'>('quick')
  useEffect(() => {
    if (!isWaiting) return
    const startedAt = performance.now()
    const look = async () => {
      const waited = performance.now() - startedAt
      if (waited < SOON_MS) return
      const info = await host.serverInfo().catch(() => null)
      if (info?.starting) setPace(waited < LONG_MS ? 'slow' : 'very-slow')
    }
    const timer = setInterval(() => void look(), LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [isWaiting])
  if (pace === 'quick') return null
  const status = t('serverHelp.starting.title', { agent })
  return pace === 'slow' ? { status } : { status, reason: app('serverStatus.timeout.firstLaunch') }
}
