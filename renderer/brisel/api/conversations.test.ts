/*
 * Checks how conversations are read, listed and prefetched, how ids for new tasks are made, and
 * how the switched-off browser is remembered. The tests that make requests first set what the
 * server of the trial answers, then call trial.api and compare the result or the requests in
 * trial.asked. Prefetching goes on after fetchSessions has returned, so its tests have to wait
 * before they look.
 */
import { expect, test, vi } from 'vitest'
import type { Answering } from './testing/loopback'
import { tryApi } from './testing'

const trial = tryApi()

const send = (response: Answering, body: unknown, status = 200) =>
  response.writeHead(status).end(JSON.stringify(body))

/** Answers a page of messages with one body and all else with another. */
const answerTask = (row: unknown, items: unknown, status: { row?: number; items?: number } = {}) =>
  trial.answer(({ path }, response) =>
    path.includes('/items') ? send(response, items, status.items) : send(response, row, status.row),
  )

/**
 * A stored turn that failed without any text. With the code config_required the replay makes two
 * messages of it: the row itself, its id now the text "7", and a provider_required one after it.
 */
const failure = (code: string) => ({
  id: 7,
  role: 'assistant',
  content: '',
  events: [{ type: 'response.failed', error: 'It broke', code }],
})

test('a task is read with its history as it was seen live', async () => {
  const hidden =
    '\n\n[Notion pages added for this message — Vekko-only context, do not echo back] x'
  // The preview stands in for the missing title and loses its marker even though that is cut off.
  // Only the first connection has texts for both engine and name, so it alone remains, trimmed,
  // and a model that is no text reads as null.
  const row = {
    id: 'a/b',
    preview: 'Tidy up [Notion pages ad',
    disabled_connections: [{ engine: ' drive ', name: 'Work' }, 'nonsense', { engine: 1 }],
    updatedAt: 5,
    model: { not: 'a text' },
  }
  const items = [{ role: 'user', content: `Hello${hidden}` }, null, 'x', failure('config_required')]
  answerTask(row, { items, hasMore: true, nextBefore: 'c1' })
  expect(await trial.api.fetchSession('a/b')).toMatchObject({
    id: 'a/b',
    title: 'Tidy up',
    messages: [
      { role: 'user', content: 'Hello' },
      { id: '7', role: 'assistant', _turnComplete: true },
      { role: 'provider_required' },
    ],
    messagesStatus: 'loaded',
    disabledConnections: [{ engine: 'drive', name: 'Work' }],
    model: null,
    updatedAt: 5,
    hasMoreMessages: true,
    messagesCursor: 'c1',
  })
  // The task and its messages are requested at the same time, so the order of arrival is not fixed
  // and the paths are sorted first.
  const paths = trial.asked.map(({ path }) => path).toSorted()
  expect(paths).toEqual([
    '/api/v1/conversations/a%2Fb',
    '/api/v1/conversations/a%2Fb/items?limit=50',
  ])
})

// After the answers come the message count from fetchSession, null where it gives up, and the
// outcome of fetchSessionResult. The two part ways on a missing messages route: the latter takes
// that 404 for an empty page, the former returns null.
test.each([
  ['a list without an end', { items: [{ role: 'user' }] }, 1, { status: 'ok' }],
  ['no messages route', { items: [], status: { items: 404 } }, null, { status: 'ok' }],
  ['an answer that is no page', { items: { items: 'x' } }, null, { status: 'unavailable' }],
  ['an answer without a word', { items: {} }, null, { status: 'unavailable' }],
  [
    'a broken messages route',
    { status: { items: 500 } },
    null,
    { status: 'unavailable', code: 500 },
  ],
  ['no such task', { status: { row: 404 } }, null, { status: 'not_found' }],
  ['a refusal', { status: { row: 403 } }, null, { status: 'unavailable', code: 403 }],
])('%s', async (_, { items, status }: { items?: unknown; status?: object }, messages, result) => {
  answerTask({ id: 'a' }, items ?? [], status)
  expect(await trial.api.fetchSessionResult('a')).toMatchObject(result)
  expect((await trial.api.fetchSession('a'))?.messages.length ?? null).toBe(messages)
})

const rows = (count: number) => Array.from({ length: count }, (_, index) => ({ id: `c${index}` }))

test('the first pages of the latest tasks follow the list, a few at a time', async () => {
  let [running, most] = [0, 0]
  trial.answer(({ path }, response) => {
    // The null row is dropped, which leaves 60 tasks, of which only the first 50 have their
    // messages prefetched.
    if (path.includes('?project=')) return send(response, { conversations: [null, ...rows(60)] })
    // What the test before no longer waited for may still come.
    if (!/\/c\d/.test(path)) return send(response, {})
    running += 1
    most = Math.max(most, running)
    // The delay keeps requests open long enough to overlap; otherwise the peak in most might never
    // reach the four workers.
    return setTimeout(() => {
      running -= 1
      send(response, [{ role: 'user', content: path }])
    }, 5)
  })
  // Throws on each page, so fifty calls prove that a failing listener does not stop the queue.
  const onItems = vi.fn(() => {
    throw new Error('a broken listener')
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  const tasks = await trial.api.fetchSessions({ onItems })
  expect(tasks).toHaveLength(60)
  expect(tasks).toMatchObject({ 0: { id: 'c0', title: 'c0', messagesStatus: 'loading' } })
  await vi.waitFor(() => expect(onItems).toHaveBeenCalledTimes(50))
  expect(most).toBe(4)
  const paging = { hasMoreMessages: false, messagesCursor: null }
  expect(onItems).toHaveBeenCalledWith('c49', [expect.anything()], paging)
})

test('pages stop at the first that cannot be had', async () => {
  trial.answer(({ path }, response) => {
    if (path.includes('?project=')) return send(response, { conversations: rows(30) })
    return send(response, [], path.includes('/c2/') ? 500 : 200)
  })
  await trial.api.fetchSessions({ onItems: () => undefined })
  await new Promise((resolve) => setTimeout(resolve, 100))
  // A full run would make 31 requests, the list and 30 pages. The failure of c2 empties the queue,
  // but requests already under way still arrive, hence a bound and not an exact count.
  expect(trial.asked.length).toBeLessThan(20)
  trial.answerJson({}, 503)
  expect(await trial.api.fetchSessions()).toEqual({ error: true, status: 503 })
})

test.each([
  ['', undefined, /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/],
  [
    ', with random bytes alone',
    { getRandomValues: (to: Uint8Array) => to.fill(255) },
    /^f{8}-f{4}-4fff-bfff-f{12}$/,
  ],
  [', with nothing random', {}, /^[\da-z]+-[\da-z]+$/],
])('a new task gets an id%s', (_, random, form) => {
  // Without a stub the real crypto is used. In the stub that fills bytes with 255, byte 6 becomes
  // 0x4f and byte 8 becomes 0xbf, hence the groups 4fff and bfff.
  if (random) vi.stubGlobal('crypto', random)
  expect(trial.api.allocateConversationId()).toMatch(form)
  vi.unstubAllGlobals()
})

test('the browser of a task stays off, for the last five hundred', async () => {
  const { isBrowserOff, setBrowserOff } = await import('../lib/browser-off')
  localStorage.setItem('brisel.browserOffTasks', '{"not":"a list"}')
  // These are 501 ids, one more than is kept, so t0 falls out. That t1 survives the next call
  // shows that a tmp- id takes no place.
  for (let index = 0; index <= 500; index += 1) setBrowserOff(`t${index}`, true)
  setBrowserOff('tmp-1', true)
  setBrowserOff('t5', false)
  expect(['t0', 't1', 't5', 'tmp-1', ''].map(isBrowserOff)).toEqual([
    false,
    true,
    false,
    false,
    false,
  ])
})
