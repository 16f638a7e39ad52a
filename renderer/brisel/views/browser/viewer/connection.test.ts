/*
 * Tests the viewer link with an iframe in the page, a mock in place of the address request, and
 * message events dispatched on the window as if the frame had sent them. Every test calls end when
 * it is done, since the listeners sit on the shared window and would otherwise hear the messages
 * of the next test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { connectViewer } from './connection'

afterEach(() => vi.useRealTimers())

const viewUrl = (id: string) => `${window.location.origin}/browser/sessions/${id}/view`

/**
 * The viewer is made for session 's' whatever the id; the id goes into the address alone. Any
 * other id therefore gives an address that belongs to a different session.
 */
async function connect(id = 's') {
  const events = { onPage: vi.fn(), onHolder: vi.fn(), onAsk: vi.fn() }
  const embed = vi.fn(async () => ({ view_url: viewUrl(id), ticket_expires_at: 1 }))
  const viewer = connectViewer('s', events, embed)
  const frame = document.body.appendChild(document.createElement('iframe'))
  const post = vi.spyOn(frame.contentWindow as Window, 'postMessage').mockReturnValue()
  viewer.setFrame(frame)
  const end = viewer.begin()
  // begin starts the request without waiting for it, so this waits until there is either a frame
  // or a reason to stop.
  await vi.waitFor(() => expect(viewer.state.get().frame ?? viewer.state.get().stop).toBeTruthy())
  // The source is the iframe's window unless a test names another, as the first test does to play
  // a stranger.
  const say = (data: object, source: Window | null = frame.contentWindow) =>
    window.dispatchEvent(new MessageEvent('message', { data, source }))
  return { ...events, embed, viewer, post, say, end }
}

test('hears its own frame alone', async () => {
  const { viewer, say, onPage, onHolder, post, end } = await connect()
  say({ type: 'browser-viewer-ready' }, window)
  expect(viewer.state.get().isReady).toBe(false)
  say({ type: 'browser-viewer-ready' })
  say({ type: 'browser-viewer-url', url: 'https://mill.example/' })
  say({ type: 'browser-viewer-control', holder: 'human', reason: 'Sign in', watching: true })
  expect(viewer.state.get()).toMatchObject({ isReady: true, page: 'https://mill.example/' })
  expect(onPage).toHaveBeenCalledWith('https://mill.example/')
  expect(onHolder).toHaveBeenCalledWith({ holder: 'human', reason: 'Sign in', isWatching: true })
  expect(post.mock.lastCall?.[0]).toMatchObject({ type: 'browser-theme' })
  end()
})

test.each([
  [4503, 'no-browser-slot'],
  [4429, 'task-cap'],
])('stops where the service has no place: %i', async (code, kind) => {
  const { viewer, say, end } = await connect()
  say({ type: 'browser-viewer-closed', code })
  expect(viewer.state.get().stop).toEqual({ kind })
  end()
})

// The frame never says it is ready here, so both closes count against the same run of attempts:
// the first leads to a second request, the second to a stop.
test('tries once more when the frame closes, and not again and again', async () => {
  const { viewer, say, embed, end } = await connect()
  say({ type: 'browser-viewer-closed', code: 1006 })
  await vi.waitFor(() => expect(embed).toHaveBeenCalledTimes(2))
  say({ type: 'browser-viewer-closed', code: 1006 })
  expect(viewer.state.get().stop).toEqual({ kind: 'keeps-closing' })
  end()
})

test('shows no address but that of its own browser', async () => {
  const { viewer, end } = await connect('another')
  expect(viewer.state.get()).toMatchObject({ frame: null, stop: { kind: 'unexpected-address' } })
  end()
})
