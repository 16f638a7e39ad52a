/*
 * Checks that a refused login marks an added server and raises one notice until sign-in is
 * settled, whichever way the refusal arrives.
 */
import { expect, test, vi } from 'vitest'
import type { OAuthRefreshError } from '../../../../shared/ipc-records'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('an added server that refuses its login needs the person until they sign in again', async () => {
  // The name has to pass isCustomMcpId, or the refusal would not be kept in lostLogins.
  const name = `cm-${'0a'.repeat(16)}`
  const { host } = await import('../../../platform/host')
  const notice = { engine: 'Notes', name, accountEmail: '', permanent: true }
  let refuse: (error: OAuthRefreshError) => void = () => {}
  vi.spyOn(host, 'onOAuthRefreshError').mockImplementation((listener) => {
    refuse = listener
    return () => {}
  })
  const untold = [notice]
  // Splicing empties the list, so the missed notice is handed over only once.
  vi.spyOn(host, 'takeOAuthRefreshErrors').mockImplementation(async () => untold.splice(0))
  const { reloadConnections, savedConnections, signInSettled, watchSignIns } =
    await import('./connections')
  const { connectToasts } = await import('../store/toasts')
  const notices = new Set<string | undefined>()
  connectToasts({ add: ({ id }) => notices.add(id), close: (id) => notices.delete(id) })
  const look = async () => {
    await reloadConnections()
    return [savedConnections.get()?.[0]?.status, notices.size]
  }
  // The server keeps saying connected, so needs_reconnect can only come from what the page itself
  // remembers.
  server.answerJson([{ engine: 'custom_mcp', name, status: 'connected' }])

  // The first was refused before this page listened.
  watchSignIns()
  // The first round relies on the notice that was waiting, the second on the live listener.
  for (const refuseAgain of [() => {}, () => refuse(notice)]) {
    refuseAgain()
    expect(await look()).toEqual(['needs_reconnect', 1])
    // The engine differs from the notice's 'Notes', yet the same toast closes, because noticeOf
    // leaves the engine out for added servers.
    signInSettled({ engine: 'custom_mcp', name })
    expect(await look()).toEqual(['connected', 0])
  }
})
