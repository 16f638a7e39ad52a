import { request } from 'node:http'
import { asList, type JsonRecord, parseRecord } from '../../shared/json'
import { HANDOFF_PROTOCOL } from '../../shared/server-launch'
import { PENDING_CLEAR_CAPABILITY } from '../home/pending-credential-clear'
import { APP_CHALLENGE_HEADER, type ProvedHealth } from './app-secret'

/** The only address at which the local server is reached, and the one that it is told to bind. */
export const SERVER_HOST = '127.0.0.1'

/** What one look at the health route told. */
export interface HealthProbe extends ProvedHealth {
  readonly state: 'compatible' | 'incompatible' | 'unreachable'
  /** The owner token that the server was started with. */
  readonly owner: string | null
  readonly clearsPendingCredentials: boolean
}

const UNREACHABLE: HealthProbe = {
  state: 'unreachable',
  owner: null,
  clearsPendingCredentials: false,
  appSecretProtocol: undefined,
  appSecretProof: undefined,
  customMcp: undefined,
}

/** Far above any honest answer: another program on the port must not fill the memory. */
const MAX_HEALTH_BYTES = 1024 * 1024

/** The text of a 200 answer; null for any other status, an error or the time-out. */
function getHealth(port: number, timeoutMs: number, challenge?: string): Promise<string | null> {
  return new Promise((resolve) => {
    const headers = challenge === undefined ? {} : { [APP_CHALLENGE_HEADER]: challenge }
    const options = { host: SERVER_HOST, port, path: '/api/v1/health/', headers, agent: false }
    const asked = request(options, (response) => {
      if (response.statusCode !== 200) {
        response.resume()
        finish(null)
        return
      }
      let text = ''
      response.setEncoding('utf8')
      response.on('data', (chunk: string) => {
        text += chunk
        if (text.length > MAX_HEALTH_BYTES) finish(null)
      })
      response.on('end', () => finish(text))
      response.on('error', () => finish(null))
      response.on('close', () => finish(null))
    })
    // One deadline for the whole answer: a program that trickles bytes must not hold up a start.
    const deadline = setTimeout(() => finish(null), timeoutMs)
    const finish = (answer: string | null) => {
      clearTimeout(deadline)
      if (answer === null) asked.destroy()
      resolve(answer)
    }
    asked.on('error', () => finish(null))
    asked.end()
  })
}

export async function probeHealthOnce(
  port: number,
  timeoutMs: number,
  challenge?: string,
): Promise<HealthProbe> {
  const text = await getHealth(port, timeoutMs, challenge)
  if (text === null) return UNREACHABLE
  const answer = parseRecord(text) ?? {}
  const listed = answer['capabilities']
  const capabilities = asList(listed)
  const { owner, app_secret_protocol: protocol } = answer
  return {
    state:
      capabilities.includes('coding') && protocol === HANDOFF_PROTOCOL
        ? 'compatible'
        : 'incompatible',
    owner: typeof owner === 'string' ? owner : null,
    clearsPendingCredentials: capabilities.includes(PENDING_CLEAR_CAPABILITY),
    appSecretProtocol: protocol,
    appSecretProof: answer['app_secret_proof'],
    customMcp: answer['custom_mcp'],
  }
}

/** The whole health answer of whatever serves the port, or null. */
export async function readHealth(port: number, timeoutMs: number): Promise<JsonRecord | null> {
  const text = await getHealth(port, timeoutMs)
  return text === null ? null : parseRecord(text)
}
