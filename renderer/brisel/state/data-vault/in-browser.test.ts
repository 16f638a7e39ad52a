/*
 * Holds browser sign-ins open behind a mocked host, so that closing a form and starting again can
 * be played out before an answer comes.
 */
import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { workOf } from '../store/work'
import { endSignInOf, signInInBrowser } from './in-browser'

test('a sign-in that was given up says nothing to the form that is open now', async () => {
  const ends: (() => void)[] = []
  vi.spyOn(host, 'oauthConnect').mockImplementation(
    () =>
      new Promise((resolve) => {
        ends.push(() => resolve({ ok: false, reason: 'cancelled' }))
      }),
  )
  const cancel = vi.spyOn(host, 'oauthCancel').mockResolvedValue(undefined)
  const signIn = () => signInInBrowser(workOf('task-1'), { engine: 'drive', name: '' })
  const closed = signIn()
  endSignInOf('task-1')
  endSignInOf('task-1')
  endSignInOf('task-2')
  // The second close of task-1 finds nothing running and task-2 never began, so one cancel reaches
  // the host.
  expect(cancel).toHaveBeenCalledOnce()
  const [replaced, latest] = [signIn(), signIn()]
  for (const end of ends) end()
  expect(await Promise.all([closed, replaced, latest])).toEqual([
    null,
    null,
    { ok: false, reason: 'cancelled' },
  ])
})
