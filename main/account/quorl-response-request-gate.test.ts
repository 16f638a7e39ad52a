import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApiRequest } from '../../shell/types'
import {
  beginQuorlResumeCredentialGate,
  resetQuorlResumeCredentialGate,
  settleQuorlResumeCredentialGate,
} from './hosted/quorl-resume-gate'
import { gateQuorlResponseCreationRequest } from './quorl-response-request-gate'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  resetQuorlResumeCredentialGate()
  vi.useRealTimers()
})

const request = (path: string, method = 'POST', port = 5) =>
  ({ method, url: new URL(`http://127.0.0.1:${port}${path}`) }) as ApiRequest

function send(asked = request('/api/v1/responses'), isRequired: boolean | null = true) {
  const settle = vi.fn()
  const gate = gateQuorlResponseCreationRequest(
    () => 5,
    async () => isRequired,
  )
  return { isHeld: gate(asked, settle), settle }
}

test('only what spends the credential waits for a new one', async () => {
  expect(send().isHeld).toBe(false)
  beginQuorlResumeCredentialGate()
  for (const free of [
    request('/api/v1/responses', 'GET'),
    request('/api/v1/responses/cancel'),
    request('/api/v1/responses', 'POST', 6),
  ]) {
    expect(send(free).isHeld).toBe(false)
  }
  const turns = [send(request('/api/v1/responses/')), send(request('/api/v1/responses/answer'))]
  beginQuorlResumeCredentialGate()
  await vi.advanceTimersByTimeAsync(5000)
  settleQuorlResumeCredentialGate(true)
  await vi.advanceTimersByTimeAsync(0)
  for (const { isHeld, settle } of turns) {
    expect(isHeld).toBe(true)
    expect(settle.mock.calls).toEqual([[true]])
  }
  expect(send().isHeld).toBe(false)
})

test('a turn that needs no hosted credential goes on at once', async () => {
  beginQuorlResumeCredentialGate()
  const { settle } = send(undefined, false)
  await vi.advanceTimersByTimeAsync(0)
  expect(settle.mock.calls).toEqual([[true]])
})

test('a credential that never comes fails the turn before the page gives it up', async () => {
  beginQuorlResumeCredentialGate()
  const { settle } = send(undefined, null)
  await vi.advanceTimersByTimeAsync(11_999)
  expect(settle).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(settle.mock.calls).toEqual([[false]])

  settleQuorlResumeCredentialGate(false)
  const next = send()
  await vi.advanceTimersByTimeAsync(0)
  expect(next.settle.mock.calls).toEqual([[false]])
  resetQuorlResumeCredentialGate()
  expect(send().isHeld).toBe(false)
})
