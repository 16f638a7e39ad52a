import { useEffect, useState } from 'react'
import { useStore } from '../../../../lib/store'
import { refusalStatus } from '../../../api/core'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { liveAppKey, type LiveAppState } from '../../../lib/artifacts/live-apps'
import { myLiveApps, reloadLiveApps } from '../../../state/data/live-apps'

const LOOK_AGAIN_MS = 15_000

type Status = 'loading' | 'ready' | 'failed'

/** @param refreshKey asks anew at once when it changes */
export function useLiveAppState(
  { projectId, slug }: ArtifactRecord,
  refreshKey: unknown,
): { readonly status: Status; readonly state: LiveAppState | null } {
  const key = liveAppKey(projectId, slug)
  const state = useStore(myLiveApps).get(key) ?? null
  const [read, setRead] = useState({ key, status: 'loading' as Status })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let isCurrent = true
    const look = async () => {
      const refusal = await reloadLiveApps().then(() => null, refusalStatus)
      if (!isCurrent) return
      setRead((before) => {
        const isKnown = before.key === key && before.status === 'ready'
        // What was known of it holds through a hitch, but not for somebody who may not ask.
        const holds = refusal === null || (isKnown && refusal !== 401 && refusal !== 403)
        return { key, status: holds ? 'ready' : 'failed' }
      })
      timer = setTimeout(() => void look(), LOOK_AGAIN_MS)
    }
    void look()
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [key, refreshKey])
  return { status: read.key === key ? read.status : 'loading', state }
}
