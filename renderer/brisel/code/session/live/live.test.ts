/*
 * Checks how events gather in a log and how a task is followed, with time moved by hand. Most
 * tests start a follower on stores of their own and a mocked server, let time pass, then look at
 * what the stores hold and what the server was asked. The stream is played by calling the handlers
 * that the follower gave to `subscribe`. That happens after the history was read, so a test has to
 * wait once before it uses them. The last test goes through the hooks and a stubbed `fetch`, and
 * so uses the stores that the hooks share.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore } from '../../../../lib/store'
import type { CodingEvent } from '../../../api/coding/records/events'
import { readSession } from '../../../api/coding/records/session'
import { event } from '../testing'
import { addEvents, EMPTY_LOG } from './event-log'
import { NOTHING_LIVE, NO_EVENTS, SessionFollower, type SessionSource } from './follower'
import { useCodeSessionLive, useFreshChanges } from './use-code-session-live'

const seqsOf = (events: readonly CodingEvent[]) => events.map(({ seq }) => seq)
const message = (seq: number, text: string) => event(seq, 'agent_message', { text })

test('events find their place, each once, and only the newest are kept', () => {
  const first = addEvents(EMPTY_LOG, [message(5, 'a'), message(2, 'b')])
  expect(seqsOf(addEvents(first, [message(3, 'c'), message(2, 'd')]).events)).toEqual([2, 3, 5])
  // Numbers 0 to 6004 already include the 2 and 5 of the first log, so 6005 different events
  // remain. The newest 6000 of them begin at 5.
  const many = Array.from({ length: 6005 }, (_, seq) => event(seq, 'usage'))
  expect(seqsOf(addEvents(first, many).events).at(0)).toBe(5)
})

test('the newest event of each type is known, and the newest that says something', () => {
  const log = addEvents(EMPTY_LOG, [message(1, 'a'), message(2, 'b'), message(3, ' ')])
  expect(log.latestEvents.agent_message).toMatchObject({
    latest: { seq: 3 },
    latestWithText: { seq: 2 },
  })
  // Number 2 comes again, now without text. It was the newest that said something, so the search
  // goes back to number 1, while number 3 stays the latest.
  const taken = addEvents(log, [message(2, '')]).latestEvents.agent_message
  expect(taken).toMatchObject({ latest: { seq: 3 }, latestWithText: { seq: 1 } })
})

/** A server whose answers a test sets. */
function trial() {
  const told = { session: createStore(NOTHING_LIVE), events: createStore(NO_EVENTS) }
  const session = readSession({ id: 'task', title: 'Task' })
  const server = {
    session: vi.fn<SessionSource['session']>(async () => session),
    events: vi.fn<SessionSource['events']>(async () => ({ items: [], next_seq: 0 })),
    git: vi.fn<SessionSource['git']>(async () => ({ dirty: false })),
    diff: vi.fn<SessionSource['diff']>(async () => []),
    subscribe: vi.fn<SessionSource['subscribe']>(() => () => undefined),
  }
  const follower = new SessionFollower('task', told, server)
  const stream = () => {
    // The last call counts, so after a reconnect this gives the handlers of the new stream.
    const handlers = server.subscribe.mock.lastCall?.[1]
    if (!handlers) throw new Error('There is no stream')
    return handlers
  }
  return { told, server, follower, stream, session }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
/**
 * Even with 0 ms, promises that are already settled get to run their follow-ups, so `wait()` is
 * enough for the mocked answers to arrive.
 */
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

test('a task is read whole, and then followed from where its history ends', async () => {
  const { told, server, follower, stream } = trial()
  // `next_seq` is beyond the last event, and the higher of the two becomes the cursor: the stream
  // starts after 9, not after 7.
  server.events.mockResolvedValueOnce({ items: [message(7, 'a')], next_seq: 9 })
  follower.start()
  expect(told.session.get()).toMatchObject({ sessionId: 'task', session: null, loading: true })
  await wait()
  expect(told.session.get()).toMatchObject({ session: { title: 'Task' }, loading: false })
  expect(told.events.get().isLoading).toBe(false)
  expect(stream().after()).toBe(9)
  const draws = vi.fn()
  told.events.subscribe(draws)
  for (let seq = 10; seq < 30; seq += 1) stream().onEvent(message(seq, 'b'))
  await wait(16)
  // Twenty events within one 16 ms pause are stored in one go: one draw, and 1 + 20 events.
  expect([draws.mock.calls.length, told.events.get().events.length]).toEqual([1, 21])
  follower.end()
})

test('what an event changes is read again, once for many', async () => {
  const { server, follower, stream } = trial()
  follower.start()
  await wait()
  for (const seq of [1, 2, 3]) stream().onEvent(event(seq, 'file_change'))
  stream().onEvent(event(4, 'approval'))
  await wait(150)
  // Each was read once at the start. The three file changes share one review after 150 ms, and the
  // approval causes one more reading of the session.
  expect([server.git, server.diff, server.session].map(({ mock }) => mock.calls.length)).toEqual([
    2, 2, 2,
  ])
  follower.end()
})

test('changes that could not be read are no missing changes', async () => {
  const { told, server, follower } = trial()
  server.diff.mockRejectedValueOnce(new Error('No commit checked out'))
  follower.start()
  expect(told.session.get().isDiffKnown).toBe(false)
  await wait()
  const failed = { isDiffKnown: false, diffError: 'No commit checked out' }
  expect(told.session.get()).toMatchObject(failed)
  await follower.refreshReview()
  expect(told.session.get()).toMatchObject({ isDiffKnown: true, diffError: '' })
  follower.end()
})

test('without its stream a task is asked for, ever more seldom while nobody answers', async () => {
  const { told, server, follower, stream } = trial()
  follower.start()
  await wait()
  server.events.mockClear()
  stream().onOpen?.()
  // Eleven ticks of 2.5 s stay below the 30 s that a working stream allows between polls.
  await wait(27_500)
  expect(server.events).not.toHaveBeenCalled()
  stream().onLost(false)
  expect(told.session.get().error).toBe('Live updates are disconnected.')
  const asked: number[] = []
  const start = Date.now()
  server.session.mockRejectedValue(new Error('Nobody is there'))
  server.events.mockImplementation(async () => {
    asked.push((Date.now() - start) / 1000)
    throw new Error()
  })
  await wait(100_000)
  const pauses = asked.map((time, place) => time - (asked[place - 1] ?? 0))
  // The first two pauses are one tick each, then they double with each failure. The sixth would be
  // 40 s and is cut to 30. Together they fill the 100 s exactly.
  expect(pauses).toEqual([2.5, 2.5, 5, 10, 20, 30, 30])
  expect(told.session.get().error).toBe('Nobody is there')
  // The session still fails here. Events alone are enough to count the server as reached, which
  // clears the error and subscribes anew.
  server.events.mockResolvedValue({ items: [message(3, 'back')], next_seq: 3 })
  await wait(30_000)
  expect(told.session.get().error).toBe('')
  expect([seqsOf(told.events.get().events), stream().after()]).toEqual([[3], 3])
  follower.end()
})

test('a task that was open last is found as it was', async () => {
  const { told, server, follower } = trial()
  const log = addEvents(EMPTY_LOG, [message(4, 'known')])
  const before = { ...log, sessionId: 'task', isLoading: false }
  told.events.set(before)
  follower.start()
  // The very same object, so starting again on a known task redraws nothing. Its last number, 4,
  // is where the reading goes on.
  expect(told.events.get()).toBe(before)
  await wait()
  expect(server.events).toHaveBeenCalledWith('task', 4)
  follower.end()
})

test('answers that come after the person has left are dropped', async () => {
  const { told, server, follower, session } = trial()
  let answer: (value: typeof session) => void = () => undefined
  server.session.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  server.events.mockResolvedValueOnce({ items: [message(1, 'late')], next_seq: 1 })
  follower.start()
  // Ends before any answer is in, so each one finds the follower over and changes nothing, and no
  // stream is opened.
  follower.end()
  answer(session)
  await wait(60_000)
  expect([told.session.get().session, told.events.get().events]).toEqual([null, []])
  expect(server.subscribe).not.toHaveBeenCalled()
})

test('what people write elsewhere is found while somebody looks, more seldom where git is slow', async () => {
  let looks = 0
  let gitTakesMs = 0
  vi.stubGlobal('fetch', async (url: string) => {
    if (!url.endsWith('/diff')) return Response.json({})
    looks += 1
    await new Promise((resolve) => setTimeout(resolve, gitTakesMs))
    return Response.json({ files: [] })
  })
  const task = renderHook(() => useCodeSessionLive('task'))
  await wait(1)
  // Leaves out the reading that following the task itself began with.
  looks = 0
  // Reaches the task through the follower that the first hook started. It looks at once and then
  // about every 5 s, which makes three looks in 14 s.
  const review = renderHook(useFreshChanges)
  await wait(14_000)
  expect(looks).toBe(3)
  gitTakesMs = 3000
  // A look of 3 s is followed by a rest of 4 × 3 = 12 s, so 45 s have room for three more.
  await wait(45_000)
  expect(looks).toBe(6)
  review.unmount()
  // The task is still followed, but without events about files its polls do not ask for the diff.
  await wait(45_000)
  expect(looks).toBe(6)
  task.unmount()
  vi.unstubAllGlobals()
})
