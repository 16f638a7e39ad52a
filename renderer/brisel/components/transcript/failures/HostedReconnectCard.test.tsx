/*
 * Follows one click on the reconnect card through a fake host: the first finalize is refused, a
 * login succeeds, and the second finalize is accepted. The order of those calls is checked at the
 * end.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { DisplayMessage } from '../../../lib/turn/types'

test('a session that has ended is renewed in the browser, and given to the server', async () => {
  const asked: string[] = []
  let isSignedIn = false
  vi.stubGlobal('vekkotron', {
    async verdileFinalize() {
      asked.push('finalize')
      return isSignedIn ? { ok: true, organization: null } : { ok: false, reason: 'No session.' }
    },
    async verdileLogin() {
      asked.push('login')
      isSignedIn = true
      return { ok: true, access_token: 'token' }
    },
  })
  // Healthy at the first request, so the card's wait for the server ends without a pause.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ status: 'ok' })))
  // Loaded only after the globals are stubbed, so that modules which read them while loading find
  // the fakes.
  const { HostedReconnectCard } = await import('./HostedReconnectCard')
  const message = { reconnectable: true } as DisplayMessage
  render(<HostedReconnectCard message={message} newKey={{ label: 'Open settings' }} />)
  fireEvent.click(screen.getByRole('button', { name: 'Reconnect' }))
  await screen.findByText('Reconnected')
  expect(asked).toEqual(['finalize', 'login', 'finalize'])
})
