import { createHmac } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import {
  appSecretGeneration,
  appSecretHeader,
  clearAppSecret,
  isCustomMcpAvailable,
  judgeServer,
  newAppChallenge,
  newAppSecret,
  serverTrust,
  setServerTrust,
} from './app-secret'

beforeEach(clearAppSecret)

const prove = (secret: string, challenge: string) =>
  createHmac('sha256', secret).update(challenge).digest('hex')

test('only the server that was given the secret is trusted, and only until it stops', () => {
  const [secret, challenge] = [newAppSecret(), newAppChallenge()]
  const proof = prove(secret, challenge)
  const judge = (appSecretProof: unknown, appSecretProtocol: unknown = 2) =>
    judgeServer({ appSecretProof, appSecretProtocol }, challenge)
  expect(judge(proof)).toBe('protected')
  for (const bad of [
    prove('other', challenge),
    prove(secret, newAppChallenge()),
    proof.toUpperCase(),
    `${proof}0`,
    null,
  ])
    expect(judge(bad)).toBe('untrusted')
  for (const protocol of [1, '2', undefined])
    expect(judge(proof, protocol === undefined ? null : protocol)).toBe('untrusted')

  expect([appSecretHeader(), appSecretGeneration()]).toEqual([{}, null])
  setServerTrust('protected', { customMcp: 1 })
  expect(appSecretHeader()).toEqual({ 'X-Brisel-App-Secret': secret })
  expect([appSecretGeneration(), isCustomMcpAvailable()]).toEqual([secret, true])
  setServerTrust('protected', { customMcp: true })
  expect(isCustomMcpAvailable()).toBe(false)
  newAppSecret()
  expect(serverTrust()).toBe('none')
  clearAppSecret()
  setServerTrust('protected', { customMcp: 1 })
  expect([serverTrust(), appSecretHeader(), judge(proof)]).toEqual(['untrusted', {}, 'untrusted'])
})
