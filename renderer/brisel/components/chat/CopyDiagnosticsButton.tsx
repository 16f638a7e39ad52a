import { useRef } from 'react'
import { BUILD_APP_VERSION } from '../../../../shared/build-channel.gen'
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import type { Health } from '../../api/core'
import { useCopy } from '../common/use-copy'
import { diagnosticsText, versionDiagnosticsRows } from './diagnostics'

const SHOWN_MS = 1500

const TEXTS = {
  idle: 'diagnostics.copy',
  copied: 'diagnostics.copied',
  failed: 'diagnostics.copyFailed',
} as const

export interface CopyDiagnosticsButtonProps {
  readonly requestId: string
  readonly code: string | null
  readonly health?: Health
}

async function reportText({ requestId, code, health }: CopyDiagnosticsButtonProps) {
  const [info, server] = await Promise.all([
    host.getVersionInfo().catch((error: unknown) => {
      console.warn('[diagnostics] versions unavailable', error)
      return {}
    }),
    host.serverDiagnostics().catch((error: unknown) => {
      console.warn('[diagnostics] server diagnostics unavailable', error)
      return null
    }),
  ])
  const rows = versionDiagnosticsRows({
    info,
    builtIn: BUILD_APP_VERSION,
    server: textOf(health?.['server_version']),
    agent: textOf(health?.['vekko_version']),
  })
  const log = textOf(server && 'recentLog' in server ? server.recentLog : '')
  return diagnosticsText({ rows, requestId, code, log })
}

/** Copies what helps others to find out why something failed. */
export function CopyDiagnosticsButton(props: CopyDiagnosticsButtonProps) {
  const t = useTexts('shell')
  const { state, copy, forget } = useCopy(SHOWN_MS, SHOWN_MS)
  const isBusy = useRef(false)
  const copyReport = async () => {
    if (isBusy.current) return
    isBusy.current = true
    await copy(await reportText(props))
    isBusy.current = false
  }
  return (
    <>
      <button type="button" className="link" onClick={() => void copyReport()} onBlur={forget}>
        {t(TEXTS[state])}
      </button>
      <output className="unseen">{state !== 'idle' && t(TEXTS[state])}</output>
    </>
  )
}
