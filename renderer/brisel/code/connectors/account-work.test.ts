/*
 * Runs two sign-ins for one provider against each other: the first is cancelled, the second
 * begins, and only then does the first answer. The test holds both answers back, and reads the
 * store after each step to see which attempt may still write to it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type * as platform from '../../../platform/host'
import { host } from '../../../platform/host'
import { codingApi } from '../../api/coding/client'
import { accountWork, cancelSignIn, connectAccount } from './account-work'

vi.mock('../../../platform/host', async (original) => {
  const real = await original<typeof platform>()
  return { ...real, host: { ...real.host, isDesktop: true } }
})

afterEach(() => vi.restoreAllMocks())

test('a sign-in that answers after its cancel does nothing', async () => {
  vi.spyOn(host, 'oauthCancel').mockResolvedValue()
  const change = vi.spyOn(codingApi, 'updateProject')
  const answers: (() => void)[] = []
  vi.spyOn(host, 'oauthConnect').mockImplementation(
    () => new Promise((answer) => answers.push(() => answer({ ok: false, reason: 'Too late' }))),
  )
  const wanted = { provider: 'github', name: '', projectId: 'shop' } as const
  const first = connectAccount(wanted)
  cancelSignIn('github')
  expect(accountWork.get().github).toEqual({ signingIn: null, error: '' })
  const second = connectAccount(wanted)
  // The first attempt is no longer the latest, so neither its reason nor its finally block touches
  // the entry: signingIn stays '' for the second.
  answers[0]?.()
  await first
  expect(accountWork.get().github).toEqual({ signingIn: '', error: '' })
  answers[1]?.()
  await second
  expect(accountWork.get().github).toEqual({ signingIn: null, error: 'Too late' })
  expect(change).not.toHaveBeenCalled()
})
