/*
 * Drives openSideSession against a fake server and checks what the side shows, when it counts as
 * busy and when a question is handed back. Each test loads a session, sends a text and then plays
 * the server by calling the callbacks of the recorded streams. The fields of the fake server are
 * changed between these steps, and the session sees them at its next read. Reads and redraws come
 * later than the callbacks, hence the many waits.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { StreamController, type TurnCallbacks } from '../../../api/turns'
import { comparisonSideStatus, summarizeComparisonTurns } from '../../../lib/comparisons/turns'
import type { DisplayMessage, TaskRecord } from '../../../lib/turn/types'
import { openSideSession } from './session'

/** A server that runs a turn, or does not, and tells what it is made to tell. */
function startServer() {
  // One mutable object: the fakes below read it when they are called, so a test has to set a field
  // before the step that makes the session ask.
  const server = {
    stored: [] as DisplayMessage[],
    isRunning: false,
    isAway: false,
    /** The streams that were opened, the newest last. */
    streams: [] as TurnCallbacks[],
  }
  // Sending and tailing both end up here, so a stream that was taken up again is simply the next
  // entry in the list.
  const open = (callbacks: TurnCallbacks) => {
    server.streams.push(callbacks)
    return new StreamController(callbacks.onEvent)
  }
  const refused = vi.fn()
  const calls: Parameters<typeof openSideSession>[2] = {
    fetchSessionResult: async () => {
      if (server.isAway) return { status: 'unavailable', code: 0 }
      // A copy, so that the session does not hold the very array the fake server keeps.
      const task = { id: 'c', title: '', messages: [...server.stored] } as unknown as TaskRecord
      return { status: 'ok', task }
    },
    fetchInFlightStatus: async () => ({
      in_flight: server.isRunning,
      has_buffer: server.isRunning,
      latest_seq: 0,
    }),
    streamMessage: (_id, _text, callbacks = {}) => open(callbacks),
    tailInFlight: (_id, callbacks = {}) => open(callbacks),
    cancelResponse: async () => ({ status: 'ok' }),
  }
  /** As who opens the comparison's page. */
  const openPage = () => openSideSession({ conversationId: 'c' }, refused, calls)
  const session = openPage()
  // Breaks the newest stream, which after a retry is the tailed one and not the one that send
  // opened.
  const fail = (code: string) => server.streams.at(-1)?.onError?.('The line broke.', { code })
  const texts = () => session.state.get().task?.messages.map(({ content }) => content)
  return { server, session, openPage, refused, fail, texts }
}

/**
 * The user_message_id is what confirms a question. A test that leaves this event out plays a
 * server that never got it.
 */
const created = { type: 'response.created', user_message_id: 'm1', response: { id: 'r' } }

test('a side shows its answer while it comes, and stays with it', async () => {
  const { server, session, texts } = startServer()
  expect(await session.load()).toBe(true)
  session.send('Which?')
  const turn = server.streams[0]
  turn?.onEvent?.(created)
  turn?.onEvent?.({ type: 'response.answer_reset' })
  turn?.onEvent?.({ type: 'response.output_text.delta', delta: 'Rye.' })
  expect(session.state.get()).toMatchObject({ busy: true, check: 'ready' })
  await vi.waitFor(() => expect(texts()).toEqual(['Which?', 'Rye.']))
  // Has to be in place before onDone, because finishing reads the conversation again. The id m2
  // then proves that the stored answer has replaced the streamed one.
  server.stored = [
    { id: 'm1', role: 'user', content: 'Which?' },
    { id: 'm2', role: 'assistant', content: 'Rye.' },
  ]
  turn?.onDone?.('c')
  await vi.waitFor(() => expect(session.state.get().task?.messages.at(-1)?.id).toBe('m2'))
  expect(session.state.get().busy).toBe(false)
})

// Send opens stream 1, and the two retries open streams 2 and 3, which are the counts in the loop.
// The third break finds the retries used up and gives the error.
test('a broken line is taken up again twice, then it is for the person to look', async () => {
  const { server, session, fail } = startServer()
  await session.load()
  session.send('Which?')
  server.streams[0]?.onEvent?.(created)
  // Without a running turn the retry would find nothing to attach to, and no second stream would
  // open.
  server.isRunning = true
  for (const count of [2, 3]) {
    fail('stream_error')
    await vi.waitFor(() => expect(server.streams).toHaveLength(count))
    expect(session.state.get()).toMatchObject({ busy: true, error: '' })
  }
  fail('stream_error')
  await vi.waitFor(() => expect(session.state.get().busy).toBe(false))
  expect(session.state.get()).toMatchObject({ check: 'unknown', error: 'The line broke.' })
})

// A stalled stream is not retried. With the server away the closing read fails too, so the partial
// text stays and its status has to come from the reason of the break.
test('an answer that broke off is not taken for a whole one', async () => {
  const { server, session, fail, texts } = startServer()
  await session.load()
  session.send('Which?')
  server.streams[0]?.onEvent?.(created)
  server.streams[0]?.onEvent?.({ type: 'response.answer_reset' })
  server.streams[0]?.onEvent?.({ type: 'response.output_text.delta', delta: 'Rye, be' })
  server.isAway = true
  fail('stalled')
  await vi.waitFor(() => expect(session.state.get().busy).toBe(false))
  expect(texts()).toEqual(['Which?', 'Rye, be'])
  const turns = summarizeComparisonTurns(session.state.get().task?.messages ?? [])
  const status = comparisonSideStatus(turns, { busy: false, continued: false })
  expect(status).toEqual({ tone: 'muted', label: 'Stopped' })
})

test('what a busy side refused comes back, and so does what never reached the server', async () => {
  const { server, session, refused, fail } = startServer()
  await session.load()
  session.send('And now?')
  // Lets the session attach to the turn that is in its way, which is why the side is still busy
  // after the refusal.
  server.isRunning = true
  fail('turn_in_progress')
  await vi.waitFor(() =>
    expect(session.state.get().error).toMatch(/still working on its last turn/),
  )
  expect(refused.mock.calls).toEqual([['And now?']])
  expect(session.state.get().busy).toBe(true)

  server.isRunning = false
  server.streams.at(-1)?.onDone?.('c')
  await vi.waitFor(() => expect(session.state.get().busy).toBe(false))
  session.send('Anybody?')
  // No created event came for this question, so it is still unconfirmed. The read that follows
  // does not find it among the stored messages and hands it back.
  fail('stream_error')
  await vi.waitFor(() => expect(refused).toHaveBeenLastCalledWith('Anybody?'))
})

// Closing leaves the unconfirmed text in the drafts, where the next session for the same
// conversation finds it. The first question is missing on the server and comes back once; the
// second is stored, so the count stays at 1.
test('a question that the server never got comes back to who left the page meanwhile', async () => {
  const { server, session, openPage, refused } = startServer()
  await session.load()
  session.send('And now?')
  session.close()
  const next = openPage()
  await next.load()
  expect(refused.mock.calls).toEqual([['And now?']])
  next.send('Anybody?')
  next.close()
  server.stored = [{ id: 'm1', role: 'user', content: 'Anybody?' }]
  await openPage().load()
  expect(refused).toHaveBeenCalledTimes(1)
})

test('a model waits for nobody when it asks whether its page runs', async () => {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url)
    return Response.json({ status: 'ok' })
  })
  // Registered before anything can fail, so that the stubbed fetch does not leak into other tests.
  onTestFinished(() => void vi.unstubAllGlobals())
  const { server, session } = startServer()
  await session.load()
  session.send('A page')
  // No page is rendered here: the session itself has to pass the event on for the request to go
  // out.
  server.streams[0]?.onEvent?.({
    type: 'response.artifact_check',
    check_id: 'side-check',
    artifact_slug: 'page',
    timeout_s: 12,
  })
  await vi.waitFor(() =>
    expect(asked).toEqual([expect.stringContaining('/artifacts/checks/side-check')]),
  )
})
