/*
 * Gathers versions from the build, the host and the server, and derives one unified version from
 * them. The host is asked once on mount, while the server is asked whenever it comes online. Each
 * answer lands in its own state, so callers see partly filled results first.
 */
import { useEffect, useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { BUILD_APP_VERSION } from '../../../../../shared/build-channel.gen'
import type { ShellSupportVerdict } from '../../../../../shared/updates/shell-support'
import { unifiedVersion } from '../../../../../shared/updates/version'
import { onAnswer } from '../../../../lib/on-answer'
import { useStore } from '../../../../lib/store'
import { host, type VersionInfo } from '../../../../platform/host'
import { fetchHealth } from '../../../api/core'
import { isServerOnline } from '../../../state/store/server'

const TRY_AGAIN_AFTER_MS = 5000

interface ServerVersions {
  /**
   * 'unavailable' covers both being offline and an answer that names no version.
   */
  readonly state: 'loading' | 'ok' | 'unavailable'
  readonly server: string
  readonly agent: string
}

/** Asks until the server tells. What it told once stays. */
function useServerVersions(): ServerVersions {
  const isOnline = useStore(isServerOnline)
  const [told, setTold] = useState<ServerVersions>({ state: 'loading', server: '', agent: '' })
  useEffect(() => {
    if (!isOnline) return
    // Clearing the timer cannot stop a request already under way. This flag makes a late answer
    // from an earlier run count for nothing.
    let isShown = true
    let timer: ReturnType<typeof setTimeout> | undefined
    const ask = async () => {
      const health = await fetchHealth()
      if (!isShown) return
      const server = textOf(health['server_version'])
      const agent = textOf(health['vekko_version'])
      // One version of the two is enough to stop asking, as no new timer is set on this path.
      if (server || agent) return setTold({ state: 'ok', server, agent })
      // Only the state changes, so versions told before a lost connection are kept.
      setTold((before) => ({ ...before, state: 'unavailable' }))
      // The next wait starts after the answer, so slow requests do not pile up.
      timer = setTimeout(() => void ask(), TRY_AGAIN_AFTER_MS)
    }
    void ask()
    return () => {
      isShown = false
      clearTimeout(timer)
    }
  }, [isOnline])
  // Offline is worked out at render and not stored, so the earlier state is back at once when the
  // connection returns.
  return isOnline ? told : { ...told, state: 'unavailable' }
}

const NO_INFO: VersionInfo = { app: '', ui: null, source: 'web', buildKind: null }

/** Which version runs, of each part and of all together. */
export function useVersions() {
  const [info, setInfo] = useState(NO_INFO)
  const [support, setSupport] = useState<ShellSupportVerdict | null>(null)
  const { state, server, agent } = useServerVersions()
  useEffect(() => onAnswer(host.getVersionInfo(), setInfo, () => undefined), [])
  useEffect(() => onAnswer(host.getShellSupport(), setSupport), [])
  return {
    info,
    support,
    server,
    agent,
    serverState: state,
    builtIn: BUILD_APP_VERSION,
    shell: info.app || BUILD_APP_VERSION,
    unified: unifiedVersion([BUILD_APP_VERSION, server, agent]),
  }
}
