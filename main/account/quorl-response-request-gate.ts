import { flagOrNull } from '../../shared/json'
import { diagnostic } from '../../shared/diagnostics'
import type { ApiRequest } from '../../shell/types'
import { fetchHealth } from '../server/server-state'
import type { RequestGate } from '../server/server-token-listener'
import {
  isQuorlResumeCredentialGateActive,
  QUORL_RESUME_READY_TIMEOUT_MS,
  waitForQuorlResumeCredential,
} from './hosted/quorl-resume-gate'

/** What spends the hosted credential: a new turn, and the answer that lets a waiting one go on. */
const GATED_PATHS: readonly string[] = ['/api/v1/responses', '/api/v1/responses/answer']

const HEALTH_TIMEOUT_MS = 3000

const isGated = ({ method, url }: Pick<ApiRequest, 'method' | 'url'>, port: number) =>
  method.toUpperCase() === 'POST' &&
  Number(url.port || 80) === port &&
  GATED_PATHS.includes(url.pathname.replace(/\/$/, ''))

/** Whether the server's turns need the hosted credential at all; null where it does not say. */
async function askServer(): Promise<boolean | null> {
  const required = (await fetchHealth(HEALTH_TIMEOUT_MS))?.['quorl_runtime_credential_required']
  return flagOrNull(required)
}

/**
 * Holds new turns while a woken machine replaces its expired credential, and cancels them when it
 * cannot: the page then shows a failure that can be tried again, instead of losing the message.
 */
export function gateQuorlResponseCreationRequest(
  port: () => number,
  isCredentialRequired = askServer,
  limitMs = QUORL_RESUME_READY_TIMEOUT_MS,
): RequestGate {
  async function decide(): Promise<boolean> {
    const deadline = Date.now() + limitMs
    const isRequired = await isCredentialRequired().catch(() => null)
    return isRequired === false || waitForQuorlResumeCredential(deadline - Date.now())
  }
  return (request, settle) => {
    if (!isQuorlResumeCredentialGateActive() || !isGated(request, port())) return false
    let isOver = false
    const finish = (ready: boolean) => {
      if (isOver) return
      isOver = true
      clearTimeout(timer)
      if (!ready) {
        const event =
          'quorl_auth_response_creation_aborted_while_the_resumed_credential_remained_unavailable'
        diagnostic('main.app', 'WARNING', event)
      }
      settle(ready)
    }
    const timer = setTimeout(finish, limitMs, false)
    decide().then(finish, () => finish(false))
    return true
  }
}
