// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { tryApi } from '../testing'
import type { codingApi as Api } from './client'
import type { CodingEvent, TerminalSnapshot } from './records/events'

vi.stubGlobal('window', globalThis)
// The fixed language keeps the messages in English, as the refusals below compare them word for
// word.
vi.stubGlobal('navigator', { language: 'en' })
const trial = tryApi()
/**
 * Shared by all tests in this file, so its count of calls carries over from one to the next.
 */
const serverStart = vi.fn(async () => ({ running: true }))
/**
 * The client is imported only after `serverStart` has been added to the bridge. The bridge object
 * must exist by then, or `Object.assign` throws.
 */
const client = async () => {
  Object.assign(Reflect.get(globalThis, 'vekkotron'), { serverStart })
  return (await import('./client')).codingApi
}

/**
 * A usage event without its `phase`, which the stream test adds before sending it.
 */
const event = {
  schema_version: 1,
  seq: 3,
  timestamp: '',
  type: 'usage',
  title: '',
  text: '',
  data: {},
}

// Each row holds the expected method and path, the call that should cause them and, where it
// matters, the body. The rows show that nulls stay out of the address, that repeated ids keep
// their order, and that a slash within an id is encoded.
test.each<[string, (api: typeof Api) => unknown, unknown?]>([
  ['GET /workspace-modes', (api) => api.workspaceModes()],
  ['GET /workspace-modes?path=%2Fa%20b', (api) => api.workspaceModes(null, null, '/a b')],
  [
    'GET /projects/p/computers?resourceId=b&resourceId=a&engineId=codex',
    (api) => api.projectComputers('p', ['b', 'a'], 'codex'),
  ],
  [
    'POST /source-context',
    (api) =>
      api.readSourceContext(null, {
        provider: 'github',
        kind: 'issue',
        url: 'u',
        connection_name: null,
      }),
    { provider: 'github', kind: 'issue', url: 'u', connection_name: null },
  ],
  ['POST /sessions/a%2Fb/unpin', (api) => api.setPinned('a/b', false)],
  ['POST /sessions/s/queue/run', (api) => api.runQueued('s'), { instruction_id: null }],
  [
    'POST /sessions/s/mode-turns',
    (api) => api.modeTurn('s', 'go', 'build', 7),
    { prompt: 'go', task_mode: 'build', expected_event_count: 7, attachments: [] },
  ],
])('%s', async (line, call, body) => {
  trial.answerJson({})
  await call(await client())
  const [asked] = trial.asked
  // Only the first space is replaced, so `GET /workspace-modes` becomes `GET
  // /api/v1/coding/workspace-modes`.
  expect(`${asked?.method} ${asked?.path}`).toBe(line.replace(' ', ' /api/v1/coding'))
  // Rows without a body leave it unchecked.
  if (body) expect(JSON.parse(asked?.body ?? '')).toEqual(body)
})

// Each row holds the expected message, then the status, headers and body of the answer. A body
// that is not JSON gives general words with the status. The code `no_local_checkout` replaces the
// detail only when a folder comes with it, and that name is percent-encoded: `shop%20%C3%BC` reads
// `shop ü`. Without the folder the detail stands.
test.each<[string, number, Readonly<Record<string, string>>, string]>([
  ['The folder is busy', 409, {}, '{"detail":"The folder is busy"}'],
  ['Request failed (500)', 500, {}, 'Internal Server Error'],
  [
    'The local server is too old for this screen. Update it, then try again.',
    404,
    {},
    '{"detail":"Not Found"}',
  ],
  [
    'shop ü has no checkout on this computer to work in. Choose Worktree.',
    409,
    { 'X-Verdile-Error-Code': 'no_local_checkout', 'X-Verdile-Error-Folder': 'shop%20%C3%BC' },
    '{"detail":"x"}',
  ],
  ['as it is', 409, { 'X-Verdile-Error-Code': 'no_local_checkout' }, '{"detail":"as it is"}'],
])('a refusal says: %s', async (message, status, headers, body) => {
  trial.answer((_, response) => response.writeHead(status, headers).end(body))
  // The error carries the code even where the message stays the server's own, and null where no
  // such header came.
  const code = headers['X-Verdile-Error-Code'] ?? null
  await expect((await client()).git('s')).rejects.toMatchObject({ message, status, code })
})

test('a changing request starts the server first, a reading one where nobody answers', async () => {
  const api = await client()
  // The changing requests of the table above have already called the mock, so the count has to
  // begin anew.
  serverStart.mockClear()
  trial.answer((_, response) => response.writeHead(204).end())
  await api.deleteSession('s')
  expect(serverStart).toHaveBeenCalledTimes(1)
  // The first request is cut off and the second answered. Setting an answer also empties
  // `trial.asked`, which is why the count begins at 1 again.
  trial.answer((_, response) =>
    trial.asked.length === 1 ? response.destroy() : response.end('{"items":["gpt"]}'),
  )
  expect(await api.models('codex')).toEqual(['gpt'])
  // Two starts in all, one before the deletion and one between the two tries of the read, which
  // itself took two requests.
  expect([serverStart.mock.calls.length, trial.asked.length]).toEqual([2, 2])
  trial.answer((_, response) => response.destroy())
  // Terminal input is an exception among the changes: the count of starts stays at 2, and the
  // single request is not repeated.
  await expect(api.terminalInput('s', 't', '')).rejects.toMatchObject({ status: 0 })
  expect([serverStart.mock.calls.length, trial.asked.length]).toEqual([2, 1])

  // The bridge now reports a server that was stopped on purpose. A read that finds nobody must
  // then fail with status 0 and not start it again.
  const stopped = { running: false, starting: false, lastError: null, lastStopIntentional: true }
  const bridge: object = Reflect.get(globalThis, 'vekkotron')
  Object.assign(bridge, { serverDiagnostics: async () => stopped })
  await expect(api.models('codex')).rejects.toMatchObject({ status: 0 })
  expect(serverStart).toHaveBeenCalledTimes(2)
})

// The answer has `folders` but neither `resources` nor `skill_sources`. The folder has to come out
// as a `local_folder` resource on the computer `local`, and the missing list as an empty one.
test('a record from an older server is made whole', async () => {
  trial.answerJson({ id: 'p', folders: [{ id: 'f', name: 'web', path: '/web' }] })
  expect(await (await client()).project('p')).toMatchObject({
    skill_sources: [],
    resources: [{ kind: 'local_folder', id: 'f', path: '/web', computer_id: 'local' }],
  })
})

test('a task is followed from the last event that is known, whatever else the stream holds', async () => {
  const { subscribeCodingEvents } = await import('./streams')
  const heard: CodingEvent[] = []
  const lost = vi.fn()
  trial.answer(({ path }, response) => {
    // The stream answers with the event after the one that the client names, so asking after 5
    // gives 6, and the next connection, asking after 6, gives 7.
    const after = Number(new URL(path, 'http://x').searchParams.get('after'))
    const next = { ...event, seq: after + 1, phase: null }
    // Each of these breaks one field of the event and keeps its number. If one were accepted, it
    // would show up in `heard` in place of the good one.
    const odd = [
      { ...next, phase: 'running' },
      { ...next, data: [] },
      { ...next, schema_version: 2 },
    ]
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    // Broken JSON must be passed over without ending the stream.
    response.write('event: coding-event\ndata: {broken\n\n')
    for (const one of odd) response.write(`event: coding-event\ndata: ${JSON.stringify(one)}\n\n`)
    response.write(`event: other\ndata: ${JSON.stringify(next)}\n\n`)
    // Any server may break lines in its own way, and data where it likes.
    const lines = JSON.stringify(next, null, 1).replaceAll(/^/gm, 'data:').split('\n')
    // The good event comes with CRLF line ends, a comment line, no space after the colons and its
    // JSON spread over many `data:` lines, which the client has to join again.
    response.write([': hello', 'event:coding-event', ...lines, '', ''].join('\r\n'))
    // Ending the answer makes the client connect anew, which is how event 7 can arrive.
    response.end()
  })
  const end = subscribeCodingEvents('s', {
    // Asked again for each connection, so it must give the newest number heard; 5 stands in until
    // there is one.
    after: () => heard.at(-1)?.seq ?? 5,
    onEvent: (one) => heard.push(one),
    onLost: lost,
  })
  await vi.waitFor(() => expect(heard).toMatchObject([{ seq: 6 }, { seq: 7 }]), 5000)
  expect(lost).toHaveBeenCalledWith(true)
  end()
})

test('the stream of a terminal ends with its state', async () => {
  const { subscribeTerminalStream } = await import('./streams')
  const frame = { seq: 1, data_base64: '', stream: 'stdout', cap_reached: false, timestamp: '' }
  const state = { status: 'exited', first_seq: 1, next_seq: 1, items: [frame], exit_code: 1 }
  // An exit code has to be a whole number, so this state must not end the stream.
  const odd = { ...state, exit_code: 1.5 }
  trial.answer((_, response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    // In order: a frame that is not after 0, a good frame, a broken state, the good state, and a
    // frame that comes too late. The response is never closed, so only the good state can settle
    // `ended`.
    for (const one of [{ ...frame, seq: 0 }, frame, odd, state, frame]) {
      const name = 'status' in one ? 'terminal-state' : 'terminal-output'
      response.write(`event: ${name}\ndata: ${JSON.stringify(one)}\n\n`)
    }
  })
  const onFrame = vi.fn()
  const ended = new Promise<TerminalSnapshot>((onState) => {
    subscribeTerminalStream('s', 't', { after: () => 0, onFrame, onState, onLost: vi.fn() })
  })
  expect(await ended).toEqual(state)
  // One call proves that both the old frame and the one after the state were dropped.
  expect(onFrame.mock.calls).toEqual([[frame]])
})
