/*
 * Drives startFrameAttempt from the frame's side and checks which outcome it reports. The iframe
 * is a real element, but its postMessage is replaced, so the port that the page hands over lands
 * here and the tests can speak as the frame. A test starts the attempt, announces readiness where
 * a channel is needed, and then moves the faked clock or sends messages.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startFrameAttempt, type FrameAttempt } from './frame-attempt'

const token = 'a'.repeat(32)
const READY = { source: 'brisel-document-preview', type: 'ready', token }

let frame: HTMLIFrameElement
let end: () => void
const outcome = vi.fn()
/** The frame's end of the channel, once the page has handed it over. */
let port: MessagePort

function start(more: Partial<FrameAttempt> = {}): void {
  end = startFrameAttempt({
    frame,
    token,
    previewType: 'pdf',
    bytes: new ArrayBuffer(3),
    assets: { names: ['H.bcmap'], load: () => Promise.resolve(new Uint8Array(2)) },
    limits: { readyTimeoutMs: 10_000, progressTimeoutMs: 20_000 },
    onOpen: () => {},
    onRendered: (summary) => outcome('rendered', summary),
    onFailed: ({ code, limit }) => outcome('failed', code, limit),
    onReloaded: () => outcome('reloaded'),
    ...more,
  })
}

const announce = (data: object, source = frame.contentWindow): boolean =>
  window.dispatchEvent(new MessageEvent('message', { data, source }))

/** Messages between ports come a turn later, in the order in which they were sent. */
async function say(...messages: readonly object[]): Promise<void> {
  for (const message of messages) port.postMessage({ ...message, token })
  // Waits by sending through fresh channels, as setTimeout is faked and would not fire by itself.
  // Several turns leave room for answers that take a further step, such as a loaded asset.
  for (let turns = 0; turns < 3; turns += 1) {
    const { port1, port2 } = new MessageChannel()
    await new Promise((resolve) => {
      port1.addEventListener('message', resolve)
      port1.start()
      port2.postMessage(null)
    })
    port1.close()
  }
}

beforeEach(() => {
  // Just these two are faked, so message ports go on working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  outcome.mockClear()
  frame = document.body.appendChild(document.createElement('iframe'))
  vi.spyOn(frame.contentWindow as Window, 'postMessage').mockImplementation(
    (_message: unknown, _target: unknown, transferred?: unknown) => {
      ;[port] = transferred as [MessagePort]
    },
  )
})
afterEach(() => {
  end()
  port?.close()
  frame.remove()
  vi.useRealTimers()
})

test('gives up on a frame that is never ready, or says so from elsewhere', () => {
  start()
  // Both are ignored: the first comes from the wrong window, the second has the wrong token. The
  // limit of 10,000 ms therefore runs on, with nothing at 9,999 and the failure one later.
  announce(READY, window)
  announce({ ...READY, token: 'b'.repeat(32) })
  vi.advanceTimersByTime(9999)
  expect(outcome).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(outcome.mock.calls).toEqual([['failed', 'timeout', 'readyTimeoutMs']])
})

test('waits as long as there is progress, and watches what is drawn later', async () => {
  start()
  announce(READY)
  const summary = { type: 'pdf', units: 2, truncated: false }
  // 19,000 is past the ready limit but inside the 20,000 between signs of progress. Two such waits
  // make 38,000 and still pass, because the progress message starts the count anew.
  vi.advanceTimersByTime(19_000)
  await say({ type: 'progress', done: 1, total: 2 })
  vi.advanceTimersByTime(19_000)
  // The error after the rendering yields no outcome, and with no draw open the 60,000 that follow
  // raise no timeout.
  await say({ type: 'rendered', summary }, { type: 'error', code: 'internal' })
  vi.advanceTimersByTime(60_000)
  expect(outcome.mock.calls).toEqual([['rendered', summary]])

  await say({ type: 'draw', id: 1, state: 'start' }, { type: 'draw', id: 2, state: 'start' })
  vi.advanceTimersByTime(19_000)
  // Draw 1 is still open, so the clock goes on, started anew by this message: 19,999 pass quietly
  // and the next one fails.
  await say({ type: 'draw', id: 2, state: 'end' })
  vi.advanceTimersByTime(19_999)
  expect(outcome).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  expect(outcome).toHaveBeenLastCalledWith('failed', 'timeout', 'progressTimeoutMs')
})

test('refuses a frame that opens more and more', async () => {
  start()
  announce(READY)
  // The ids run from 0 to 64: the first 64 may be open together, and the 65th ends the attempt.
  const draws = Array.from({ length: 65 }, (_, id) => ({ type: 'draw', id, state: 'start' }))
  await say(...draws.slice(0, 64))
  expect(outcome).not.toHaveBeenCalled()
  await say(...draws.slice(64))
  expect(outcome.mock.calls).toEqual([['failed', 'internal', undefined]])
})

test('hands out the data files of the renderer and no others', async () => {
  start()
  announce(READY)
  const answers: unknown[] = []
  port.addEventListener('message', ({ data: { type, name, bytes } }: MessageEvent) =>
    answers.push([type, name, bytes?.byteLength]),
  )
  port.start()
  await say(
    { type: 'asset-request', requestId: 1, name: 'H.bcmap' },
    { type: 'asset-request', requestId: 2, name: '../secret' },
  )
  // The document goes out first, with its 3 bytes. A name outside the list still gets an answer,
  // but one without bytes.
  expect(answers).toEqual([
    ['document', undefined, 3],
    ['asset', 'H.bcmap', 2],
    ['asset', '../secret', undefined],
  ])
})

test('notices a frame that has left its document', () => {
  start()
  // The first load is expected; the second is what counts as a reload.
  frame.dispatchEvent(new Event('load'))
  expect(outcome).not.toHaveBeenCalled()
  frame.dispatchEvent(new Event('load'))
  expect(outcome.mock.calls).toEqual([['reloaded']])
})
