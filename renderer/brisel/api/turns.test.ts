/*
 * Drives the turn API against a loopback server and checks what the callbacks hear and what the
 * requests carry. A test first sets the server's answer on the shared `trial`, then calls
 * `trial.api`, and may look up the request in `trial.asked`. `follow` starts a turn in a new task
 * and notes its callbacks in order, so a test can wait for the end and compare the record. The
 * later tests call the tail, cancel and addon requests directly and check how each answer of the
 * server is put into a word.
 */
import { describe, expect, test, vi } from 'vitest'
import type { TurnOptions } from './index'
import { tryApi } from './testing'
import type { Answer } from './testing/loopback'

const trial = tryApi()

/**
 * One server-sent event: a `data:` line of JSON and the blank line that closes the frame.
 */
const frame = (event: object) => `data: ${JSON.stringify(event)}\n\n`
const created = { type: 'response.created', response: { id: 'r1' }, conversation_id: 'c1' }
const delta = (text: string) => ({ type: 'response.output_text.delta', delta: text })
const completed = { type: 'response.completed' }

/** Follows a turn to its end, and notes all that it calls. */
function follow(options: TurnOptions = {}) {
  const calls: unknown[][] = []
  let ended = () => {}
  const end = new Promise<void>((resolve) => (ended = resolve))
  // The options are spread last, so a test's own callback takes the place of the one that notes. A
  // test that brings its own `onDone` or `onError` must therefore not wait for `end` on that path.
  const controller = trial.api.streamNewSession('hello', {
    onEvent: (event) => calls.push(['event', event.type]),
    onChunk: (text, id) => calls.push(['chunk', text, id]),
    onDone: (id) => (calls.push(['done', id]), ended()),
    onError: (message, details) => (calls.push(['error', message, details]), ended()),
    ...options,
  })
  // Holds more than one entry if a turn were ever told to end twice.
  const ends = () => calls.filter(([kind]) => kind === 'done' || kind === 'error')
  return { calls, end, ends, controller }
}

/**
 * After an end, this leaves time for a wrong second call to show up.
 */
const pause = (ms = 15) => new Promise((resolve) => setTimeout(resolve, ms))

describe('a turn', () => {
  test('is read from pieces cut anywhere, even within a character', async () => {
    const text = frame(created) + 'event: x\n' + frame(delta('Grüße 🎈')) + frame(completed)
    const bytes = new TextEncoder().encode(text)
    // Counts bytes and not characters, because `ü` and `ß` take two each in UTF-8. The 2 on top
    // lands in the middle of the balloon's four bytes.
    const inBalloon = new TextEncoder().encode(text.slice(0, text.indexOf('🎈'))).length + 2
    trial.answer(async (_, response) => {
      let from = 0
      // The cuts fall after the first `{`, inside the balloon, and between the last two newlines.
      for (const to of [7, inBalloon, bytes.length - 1, bytes.length]) {
        response.write(bytes.subarray(from, to))
        from = to
        await pause(5)
      }
    })
    const turn = follow()
    await turn.end
    expect(turn.calls).toEqual([
      ['event', 'response.created'],
      ['event', 'response.output_text.delta'],
      ['chunk', 'Grüße 🎈', 'c1'],
      ['event', 'response.completed'],
      ['done', 'c1'],
    ])
    expect(turn.controller.responseId).toBe('r1')
  })

  test.each([
    ['breaks off', frame(created), { code: 'interrupted' }],
    [
      'fails',
      frame({ ...created, user_message_id: 'u1' }) +
        frame({ type: 'response.failed', error: 'Out of funds', code: 'balance', model: 'm' }),
      { code: 'balance', model: 'm', user_message_id: 'u1' },
    ],
  ])('that %s ends in one failure', async (_, text, details) => {
    // Three frames without a JSON object come first. They must not end the turn: a parse error
    // would show as `stream_error` and not as the expected code.
    trial.answer((_asked, response) => response.end(`data: [DONE]\n\ndata:\n\ndata: 5\n\n${text}`))
    const turn = follow()
    await turn.end
    await pause()
    expect(turn.ends()).toEqual([['error', expect.any(String), expect.objectContaining(details)]])
  })

  test('that is refused says why, and when to try again', async () => {
    trial.answer((_, response) => {
      const body = { detail: { message: 'Slow down', code: 'busy' } }
      response.writeHead(429, { 'Retry-After': '120' }).end(JSON.stringify(body))
    })
    const turn = follow()
    await turn.end
    // The header's text `120` has to arrive as a number.
    const hints = { retry_after: 120, retry_at: expect.any(String) }
    expect(turn.ends()).toEqual([
      ['error', 'Slow down', { code: 'busy', http_status: 429, ...hints }],
    ])
  })

  test('whose connection is lost ends in one failure', async () => {
    trial.answer((_, response) => {
      response.write(frame(created))
      // The wait lets the first event get through. A destroyed connection makes the read reject,
      // hence `stream_error`, while a stream that closes in good order too early gives
      // `interrupted`.
      setTimeout(() => response.destroy(), 10)
    })
    const turn = follow()
    await turn.end
    await pause()
    expect(turn.ends()).toEqual([['error', expect.any(String), { code: 'stream_error' }]])
  })

  test('that stays silent has stalled, unless the agent waits for the person', async () => {
    // The clock goes by what was read: a busy machine may take its time for that.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
    let goOn = () => {}
    trial.answer((_, response) => {
      response.write(frame({ type: 'response.ask_user', timeout_s: '5' }))
      goOn = () => response.write(frame(delta('thanks')))
    })
    const turn = follow({
      idleTimeoutMs: 150,
      // The question allows 5000 + 150 ms of silence, so 5000 ms pass without a stall. The next
      // event allows 150 ms again. Those pass in a microtask, because `onEvent` runs before
      // `onChunk` and the chunk should still be noted before the turn stalls.
      onEvent({ type }) {
        if (type === 'response.ask_user') {
          vi.advanceTimersByTime(5000)
          goOn()
        } else queueMicrotask(() => vi.advanceTimersByTime(150))
      },
    })
    await turn.end
    vi.useRealTimers()
    expect(turn.calls.slice(-2)).toEqual([
      ['chunk', 'thanks', null],
      ['error', expect.stringContaining('stalled'), { code: 'stalled' }],
    ])
  })

  test('says nothing more once its caller left', async () => {
    const rest = frame(delta('b')) + frame(completed)
    trial.answer((_, response) => response.end(frame(delta('a')) + rest))
    const chunks: string[] = []
    const turn = follow({
      // `turn` is set by now, since chunks arrive only after `follow` has returned. The abort
      // comes while two more events are on their way, and neither may be reported.
      onChunk(text) {
        chunks.push(text)
        turn.controller.abort()
      },
    })
    await vi.waitFor(() => expect(chunks).toEqual(['a']))
    await pause()
    turn.controller.injectEvent({ type: 'response.addon' })
    expect([chunks, turn.ends()]).toEqual([['a'], []])
  })

  test('has one end even when a callback breaks', async () => {
    const log = vi.spyOn(console, 'error').mockReturnValue()
    trial.answer((_, response) => response.end(frame(delta('a')) + frame(completed)))
    const broken = () => {
      throw new Error('broken')
    }
    // A callback that throws on the way ends the turn as a failure with its message.
    const early = follow({ onChunk: broken })
    await early.end
    expect(early.ends()).toEqual([['error', 'broken', { code: 'stream_error' }]])
    // A callback that throws at the end is only logged, as the turn has had its one end.
    const onError = vi.fn()
    follow({ onDone: broken, onError })
    await vi.waitFor(() => expect(log).toHaveBeenCalledOnce())
    expect(onError).not.toHaveBeenCalled()
  })
})

test('a turn sends only what was chosen, and no id of a task that is not saved yet', async () => {
  trial.answer((_, response) => response.end(frame(completed)))
  trial.api.setDocsEnabled(false)
  const options = { model: 'model-router', output: 'doc', docContext: {}, projectPath: '/p' }
  await new Promise((resolve) => {
    trial.api.streamMessage('tmp-1', 'hello', { ...options, onDone: resolve })
  })
  trial.api.setDocsEnabled(true)
  // `tmp-1` and `model-router` both become null, the document fields are dropped because docs are
  // off, and `projectPath` is not a field that is sent.
  expect(JSON.parse(trial.asked[0]?.body ?? '')).toEqual({
    input: 'hello',
    model: null,
    harness: 'vekko',
    stream: true,
    conversation: null,
    project: null,
    attachment_ids: [],
  })
  expect(trial.asked[0]?.headers).toMatchObject({ 'x-brisel-ui-locale': 'en' })
})

test.each<[string, Answer, unknown[]]>([
  ['runs on', (_, response) => response.end(frame(delta('b')) + frame(completed)), ['done', 'c 1']],
  ['is over', (_, response) => response.writeHead(404).end(), ['done', 'c 1']],
  ['breaks off', (_, response) => response.end(frame(delta('b'))), ['error', 'interrupted']],
  ['is refused', (_, response) => response.writeHead(503).end(), ['error', 'reconnect_error']],
])('after a reload, a turn that %s has one end', async (_name, answer, end) => {
  trial.answer(answer)
  const ends: unknown[][] = []
  trial.api.tailInFlight('c 1', {
    fromSeq: 7,
    onDone: (id) => ends.push(['done', id]),
    onError: (__, { code }) => ends.push(['error', code]),
  })
  // Waits for the first end, then a little longer, so that the comparison would also catch a
  // second one.
  await vi.waitFor(() => expect(ends).toHaveLength(1))
  await pause()
  expect(ends).toEqual([end])
  const path = '/api/v1/responses/tail?conversation_id=c%201&from_seq=7&model=vekko'
  expect(trial.asked[0]?.path).toBe(path)
})

// The two 404 rows differ only in the body: a plain `Not Found` means an unknown route, a
// `not_found` status an unknown turn. A stop treats both as gone. In the last row the answer is a
// list, which is enough for a stop but not for an added message.
test.each([
  [404, { detail: 'Not Found' }, 'unsupported', 'gone'],
  [404, { detail: { status: 'not_found' } }, 'not_found', 'gone'],
  [405, {}, 'unsupported', 'error'],
  [500, {}, 'error', 'error'],
  [200, ['no record'], 'error', 'ok'],
])('a %i with %j: an added message is %s, a stop %s', async (status, body, addon, stop) => {
  trial.answerJson(body, status)
  expect(await trial.api.sendAddon('c1', 'and this')).toEqual({ status: addon })
  expect(await trial.api.cancelResponse('c1')).toMatchObject({ status: stop })
})

test('an added message that nobody takes in time is told so', async () => {
  // The server never answers, so only the limit of 20 ms can end the request.
  trial.answer(() => undefined)
  expect(await trial.api.sendAddon('c1', 'and', { timeoutMs: 20 })).toEqual({ status: 'timeout' })
})
