/*
 * Draws the drawer with a faked server, and checks that the reconnect notice goes away once the
 * connection's status changes in the store.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { describeConnection } from '../../../lib/connection-identity'
import { savedConnections } from '../../../state/data/connections'
import { ConnectionDrawer } from './ConnectionDrawer'

test('who signs in again while they look at a connection is not asked for it any more', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  // Read anew at each request, so changing it here changes later answers.
  const server = { status: 'needs_reconnect' }
  const connection = () => ({ engine: 'notion', name: 'recipes', status: server.status })
  vi.stubGlobal('fetch', async () => Response.json({ ...connection(), fields: { ...server } }))
  savedConnections.set([connection()])
  const entry = { key: '', kind: 'saved', connection: connection() } as const
  render(
    <ConnectionDrawer
      open
      onClose={vi.fn()}
      entry={{ ...entry, ...describeConnection(entry.connection) }}
    />,
  )
  // The engine's id stands in the summary, which appears once the details are loaded.
  await screen.findByText('notion')
  expect(screen.queryByText('Reconnection required')).not.toBeNull()
  server.status = 'connected'
  await act(async () => savedConnections.set([connection()]))
  // The notice looks at the stored status and at the loaded details, so both must have caught up.
  await vi.waitFor(() => expect(screen.queryByText('Reconnection required')).toBeNull())
})
