import { createHmac, randomBytes } from 'node:crypto'
import { isSameSecret } from '../../node/same-secret'
import { HANDOFF_PROTOCOL } from '../../shared/server-launch'

/**
 * A secret of each launch. With it the server proves that this app started it, and this process
 * proves that a request for tokens is its own. The page never learns it.
 */
const APP_SECRET_HEADER = 'X-Brisel-App-Secret'
export const APP_CHALLENGE_HEADER = 'X-Brisel-App-Challenge'

export type ServerTrust = 'none' | 'untrusted' | 'protected'

/** What a health answer says of the secret. Anything may stand there: the port may not be ours. */
export interface ProvedHealth {
  readonly appSecretProtocol: unknown
  readonly appSecretProof: unknown
  readonly customMcp: unknown
}

let secret: string | null = null
let trust: ServerTrust = 'none'
let takesCustomMcp = false

const newSecret = () => randomBytes(32).toString('hex')

/** For the server that is about to start. Until it is judged, nothing is trusted. */
export function newAppSecret(): string {
  trust = 'none'
  secret = newSecret()
  return secret
}

/** Fresh for each look at the health route, so that an old proof proves nothing. */
export const newAppChallenge = newSecret

export function judgeServer(
  health: Pick<ProvedHealth, 'appSecretProtocol' | 'appSecretProof'>,
  challenge: string,
): Exclude<ServerTrust, 'none'> {
  const proved =
    health.appSecretProtocol === HANDOFF_PROTOCOL && provesSecret(health.appSecretProof, challenge)
  return proved ? 'protected' : 'untrusted'
}

function provesSecret(proof: unknown, challenge: string): boolean {
  if (secret === null || typeof proof !== 'string') return false
  return isSameSecret(proof, createHmac('sha256', secret).update(challenge).digest('hex'))
}

export function setServerTrust(value: ServerTrust, health?: Pick<ProvedHealth, 'customMcp'>): void {
  trust = value === 'protected' && secret === null ? 'untrusted' : value
  takesCustomMcp = health?.customMcp === 1
}

export const serverTrust = (): ServerTrust => trust
/** Whether the server may be sent what opens other services. */
export const isAppSecretProtected = (): boolean => trust === 'protected'
export const isCustomMcpAvailable = (): boolean => isAppSecretProtected() && takesCustomMcp

/** Names one run of a proved server: work of many steps stops when it changes. */
export const appSecretGeneration = (): string | null => (isAppSecretProtected() ? secret : null)

export function appSecretHeader(): Readonly<Record<string, string>> {
  const held = appSecretGeneration()
  return held === null ? {} : { [APP_SECRET_HEADER]: held }
}

export function clearAppSecret(): void {
  secret = null
  trust = 'none'
}
