/** What is known of the agent's server, for every place that shows it. */
import { useEffect, useState } from 'react'
import type { ServerDiagnostics } from '../../../../shared/ipc-records'
import { backendFailureCopy, exitCodeLabel } from '../../../../shared/server-status'
import { currentUiLocale, useTexts } from '../../../lib/i18n'
import { onAnswer } from '../../../lib/on-answer'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { readable } from '../../../lib/message-of'
import { redactSecrets } from '../../lib/redact-secrets'
import { serverActivity } from '../../state/data/local-server'
import { isServerOnline } from '../../state/store/server'

export type ServerState = 'starting' | 'stopping' | 'online' | 'stopped' | 'failed'

const askDesktop = (): Promise<ServerDiagnostics | null> =>
  host.serverDiagnostics().catch(() => null)

/** Asked anew at each opening, when the server comes or goes, and after whatever was done. */
export function useServerDiagnostics(open: boolean) {
  const isOnline = useStore(isServerOnline)
  const [found, setFound] = useState<ServerDiagnostics | null>(null)
  useEffect(() => (open ? onAnswer(askDesktop(), setFound) : undefined), [open, isOnline])
  return { found, ask: async () => setFound(await askDesktop()) }
}

export function useServerState(found: ServerDiagnostics | null): ServerState {
  const isOnline = useStore(isServerOnline)
  const activity = useStore(serverActivity)
  if (activity) return activity
  if (isOnline) return 'online'
  return found && !found.lastError && found.lastStopIntentional ? 'stopped' : 'failed'
}

const timeOfDay = (time: number): string =>
  new Intl.DateTimeFormat(currentUiLocale(), { timeStyle: 'medium' }).format(time)

/** The findings in words. No secret is in them. */
export function useServerFindings(found: ServerDiagnostics | null) {
  const t = useTexts('app')
  const log = redactSecrets(found?.recentLog).trim()
  const kind = found?.lastErrorKind ?? null
  const port = found?.port ?? null
  const error = readable(redactSecrets(found?.lastError))
  const exitCode = exitCodeLabel(
    {
      kind,
      exitCode: found?.lastExitCode ?? null,
      stopIntentional: found?.lastStopIntentional ?? null,
    },
    t,
  )
  const { headline, hints } = backendFailureCopy(
    { kind, port, portHolderPid: found?.portHolderPid ?? null, hasLog: log !== '' },
    t,
  )
  return {
    log,
    error,
    exitCode,
    headline,
    // The error itself may say who has the port.
    hints: hints.filter((hint) => hint !== error),
    port: port === null ? '—' : String(port),
    startedAt: found?.lastStartAt ? timeOfDay(found.lastStartAt) : null,
  }
}
