import { pause } from '../../../lib/pause'
import { host } from '../../../platform/host'
import { fetchConnector } from '../../api/connections/connectors'
import { pollConnectorOAuth, startConnectorOAuth } from '../../api/connections/vault'
import { isRecord, recordsOf, textOf } from '../../../../shared/json'

const OAUTH_POLL_INTERVAL_MS = 3000
const OAUTH_POLL_ATTEMPTS = 40

/**
 * Signs in to a service from a hosted page: the server takes the way back, and is asked how it went.
 * Throws with words for the person.
 */
export async function connectInNewWindow(engine: string, label: string): Promise<void> {
  // Before anything is waited for: a browser holds back a window that comes by itself.
  const opened = window.open('', '_blank')
  const refuse = (reason: string): never => {
    opened?.close()
    throw new Error(reason)
  }
  const service = await serviceOf(engine)
  if (!service) return refuse(`No OAuth configuration for ${label}.`)
  const { authUrl, state } = await startConnectorOAuth(service).catch(() => ({
    authUrl: '',
    state: '',
  }))
  if (!authUrl || !state) {
    return refuse(`Could not start ${label} sign-in. Is the server running?`)
  }
  if (opened) opened.location.href = authUrl
  else await host.openExternal(authUrl)
  await waitForSignIn(state, label)
  opened?.close()
  window.focus()
}

async function serviceOf(engine: string): Promise<string> {
  const { form } = await fetchConnector(engine).catch(() => ({ form: undefined }))
  const method = recordsOf(form?.['methods']).find(
    ({ id }) => id === 'browser_oauth_builtin' || id === 'mcp',
  )
  return isRecord(method?.['oauth']) ? textOf(method['oauth']['service_id']) : ''
}

async function waitForSignIn(state: string, label: string): Promise<void> {
  for (let attempt = 0; attempt < OAUTH_POLL_ATTEMPTS; attempt += 1) {
    await pause(OAUTH_POLL_INTERVAL_MS)
    const answer = await pollConnectorOAuth(state).catch(() => null)
    if (answer?.status === 'success') return
    if (answer?.status === 'error') throw new Error(answer.error || `Could not connect ${label}.`)
    if (answer?.status === 'expired') {
      throw new Error('The sign-in expired before it completed. Try again.')
    }
  }
  throw new Error(`Timed out waiting for the ${label} sign-in to complete.`)
}
