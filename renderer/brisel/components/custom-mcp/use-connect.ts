/*
 * Runs the steps of a dialog that connects a custom server through the host. connect sends the
 * values, and the answer decides the next step: connected, a question about login hosts, or the
 * fields again with an error. Calling connect from the hosts step repeats the request with those
 * hosts as confirmed. Values and step are separate state, so no change of step clears what was
 * typed.
 */
import { useState } from 'react'
import type { CustomMcpConnectOptions } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { describeCustomMcpError } from './errors'

export interface Values {
  readonly label: string
  readonly url: string
  readonly clientId: string
  readonly clientSecret: string
}
const EMPTY: Values = { label: '', url: '', clientId: '', clientSecret: '' }

/** What the dialog shows. The values stay behind a question, so that Back leads to them. */
export type Step =
  | { readonly kind: 'fields'; readonly error?: string }
  | { readonly kind: 'hosts'; readonly hosts: readonly string[] }
  | { readonly kind: 'connected'; readonly toolsOn: number | null }

export interface Connected {
  readonly id: string
  readonly label: string
}

/**
 * A client id may stand alone, but a secret needs one: id "a" without a secret passes, a secret
 * with the id " " does not.
 */
export const isComplete = ({ label, url, clientId, clientSecret }: Values): boolean =>
  label.trim() !== '' && url.trim() !== '' && (clientSecret === '' || clientId.trim() !== '')

/**
 * Blank client fields are left out instead of being sent as empty strings. The secret goes out as
 * typed, the rest trimmed.
 */
const requestOf = (values: Values): CustomMcpConnectOptions => {
  const clientId = values.clientId.trim()
  return {
    label: values.label.trim(),
    url: values.url.trim(),
    ...(clientId && { clientId }),
    ...(values.clientSecret && { clientSecret: values.clientSecret }),
  }
}

/** Goes from an address to a connection, with a question in between where a login is needed. */
export function useConnect(onConnected: (connection: Connected) => void) {
  const t = useTexts('library')
  const [values, setValues] = useState(EMPTY)
  const [step, setStep] = useState<Step>({ kind: 'fields' })
  const [isBusy, setIsBusy] = useState(false)
  const fail = (error: string) => setStep({ kind: 'fields', error })

  const connect = async () => {
    if (isBusy || !isComplete(values)) return
    setIsBusy(true)
    // Takes an earlier error away while the request runs. The hosts question stays in view.
    if (step.kind === 'fields') setStep({ kind: 'fields' })
    try {
      const hosts = step.kind === 'hosts' && { confirmedLoginHosts: step.hosts }
      const answer = await host.customMcpConnect({ ...requestOf(values), ...hosts })
      if (answer.ok) {
        // Null says that the tools could not be had, which differs from 0 tools being on.
        setStep({ kind: 'connected', toolsOn: answer.toolsUnavailable ? null : answer.toolsOn })
        onConnected(answer)
      } else if (answer.code === 'confirm_login_hosts') {
        setStep({ kind: 'hosts', hosts: answer.loginHosts ?? [] })
      } else fail(describeCustomMcpError(t, answer))
    } catch (failure) {
      fail(t('customMcp.error.generic', { reason: messageOf(failure) }))
    } finally {
      setIsBusy(false)
    }
  }

  return {
    values,
    change: (changed: Partial<Values>) => setValues({ ...values, ...changed }),
    step,
    back: () => setStep({ kind: 'fields' }),
    isBusy,
    connect,
    cancel: () => void host.oauthCancel(),
  }
}
