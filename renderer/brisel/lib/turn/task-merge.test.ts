/*
 * Checks how the window's own rows and tasks are merged with what the server answers.
 * Conversations are written as short strings of words, which one helper turns into rows and
 * another turns back, so that a whole merge fits on one line of a table. The merge functions run
 * on these plain rows, and the results are compared as words, as lists of ids or as parts of a
 * record. The rows hold no text, so what counts is which rows remain, in which order, and whose
 * fields win.
 */
import { describe, expect, test } from 'vitest'
import { mergeMessagePage, mergeServerTasks, pagingAfterMerge } from './task-merge'
import type { DisplayMessage, MessageRole, TaskRecord } from './types'

/**
 * Reading a word looks up its kind here, and writing a row without an id searches for the first
 * kind with the same role, so two kinds must not share a role.
 */
const ROLES: Readonly<Record<string, MessageRole>> = {
  u: 'user',
  a: 'assistant',
  live: '_streaming',
  error: 'error',
  setup: 'provider_required',
  wait: 'activity',
}

/** "u1@x a1 live": a user's message with the id u1 and the name x, its answer, and a row that only the window has. */
const rows = (text: string): readonly DisplayMessage[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map((word) => {
      // "u1@x" gives the kind u, the number 1 and the key x, hence the id "u1". "live" has an
      // empty number, so its row gets no id, just as a row that the server has not stored.
      const [, kind = '', number, key] = /^([a-z]+)(\d*)(?:@(\w+))?$/.exec(word) ?? []
      const role = ROLES[kind] ?? 'user'
      return {
        role,
        ...(number && { id: kind + number }),
        ...(key && { local_key: key }),
        ...(role === 'activity' && { placeholder: true }),
      }
    })

/**
 * A row with an id is told by it alone. The local key is not written out, which is why "u@x" comes
 * back as "u", or as "u2" once the page has given it an id.
 */
const words = (messages: readonly DisplayMessage[]): string =>
  messages
    .map(({ id, role }) => id ?? Object.keys(ROLES).find((kind) => ROLES[kind] === role))
    .join(' ')

describe('a page of messages', () => {
  test.each([
    ['nothing new', 'u1 a1', '', 'u1 a1'],
    ['nothing held', '', 'u1 a1', 'u1 a1'],
    ['a page without ids', 'u1 a1', 'error', 'u1 a1'],
    ['a page that does not connect', 'u1 a1 u2 live', 'u8 a8', 'u8 a8 live'],
    ['older pages stay', 'u1 a1 u2', 'u2 a2', 'u1 a1 u2 a2'],
    ['what only the window has stays', 'u1 a1 u live', 'u1 a1', 'u1 a1 u live'],
    ['an answer takes the place of its error', 'u1 a error', 'u1 a1', 'u1 a1'],
    ['a failure is told once', 'u1 a1 error', 'u1 a1 error', 'u1 a1 error'],
    ['a failure that the server does not tell stays', 'u1 a1 error', 'u1 a1', 'u1 a1 error'],
    ['a later failure stays too', 'u1 a1 error u error', 'u1 a1 error', 'u1 a1 error u error'],
    ['a message that has arrived is there once', 'u1 a1 u@x error', 'u1 a1 u2@x a2', 'u1 a1 u2 a2'],
    [
      'one that has not stays where it was',
      'u1 a1 u@x error u2 a2',
      'u1 a1 u2 a2',
      'u1 a1 u error u2 a2',
    ],
    ['or behind a page that does not connect', 'u1 a1 u@x live', 'u8 a8', 'u8 a8 u live'],
    ['a row that streams is kept once', 'u1 live', 'u1 a1 u2', 'u1 a1 u2 live'],
    ['and needs no place held for it', 'u1 a1 u2 live', 'u1 a1 u2 wait live', 'u1 a1 u2 live'],
  ])('%s', (_name, local, page, merged) => {
    // In the case of the arrived message, "u@x" takes the id u2 from the page through the shared
    // key. It then counts as stored, so the error below it is no longer carried along as unsent.
    expect(words(mergeMessagePage(rows(local), rows(page)))).toBe(merged)
  })

  test.each([
    [
      'a turn that began meanwhile stays',
      'u1 a1 u2 a2 u3 a3',
      'u1 a1 u2 a9',
      'u1 a1 u2',
      'u1 a1 u2 a9 a2 u3 a3',
    ],
    ['a deleted one does not come back', 'u1 a1 u2 a2', 'u1 a1', 'u1 a1 u2 a2', 'u1 a1'],
    [
      'rows without an id go with the message before',
      'u1 a1 u2 error u3 error',
      'u1 a1',
      'u1 a1 u2',
      'u1 a1 u3 error',
    ],
    ['those before any such message do not stay', 'u1 a error u3', 'u1 a1', 'u1', 'u1 a1 u3'],
  ])('with known ids, %s', (_name, local, page, known, merged) => {
    // With u1, a1 and u2 known, a2, u3 and a3 are new to the window and stay behind the page. A
    // known id that the page lacks is taken for deleted.
    const ids = new Set(known.split(' '))
    expect(words(mergeMessagePage(rows(local), rows(page), ids))).toBe(merged)
  })

  test('says whether there are older messages', () => {
    const page = { messages: rows('u5 a5'), hasMoreMessages: true, messagesCursor: 'page' }
    const paging = (messages: string, hasMoreMessages?: boolean) =>
      pagingAfterMerge({ messages: rows(messages), hasMoreMessages, messagesCursor: 'own' }, page)
    // The page starts at u5, which the window holds, so the window's word counts, even when it is
    // false.
    expect(paging('u5', false)).toEqual({ hasMoreMessages: false, messagesCursor: 'own' })
    // Without a boolean of its own the window has no word, and the cursor is taken from the page
    // together with the flag.
    expect(paging('u5')).toEqual({ hasMoreMessages: true, messagesCursor: 'page' })
    expect(paging('u1', false)).toEqual({ hasMoreMessages: true, messagesCursor: 'page' })
    // A live row has no id, so it cannot connect to the page.
    expect(paging('live', false)).toEqual({ hasMoreMessages: true, messagesCursor: 'page' })
  })
})

describe('the list of tasks', () => {
  const task = (id: string, messages = '', more: Partial<TaskRecord> = {}): TaskRecord => ({
    id,
    title: id,
    messages: rows(messages),
    ...more,
  })

  test('keeps the tasks that no server lists in front', () => {
    const local = [task('A'), task('B'), task('s')]
    const ids = (server: unknown) => mergeServerTasks(server, local).map(({ id }) => id)
    // None of these tasks has a time, so none counts as older, and the unlisted ones go in front
    // in reverse order.
    expect(ids([task('s'), task('t')])).toEqual(['B', 'A', 's', 't'])
    expect(ids([])).toEqual(['s', 'B', 'A'])
    expect(mergeServerTasks({ error: true }, local)).toBe(local)
  })

  test('keeps what an older page of the list told behind the newest tasks', () => {
    const at = (id: string, updatedAt: string | number) => task(id, '', { updatedAt })
    const listed = [at('new', '2026-01-09T00:00:00Z'), at('last', '2026-01-05T00:00:00Z')]
    const begun = at('begun', Date.parse('2026-01-10T00:00:00Z'))
    const local = [begun, ...listed, at('old', '2026-01-03'), at('older', '2026-01-02')]
    const merged = mergeServerTasks(listed, local)
    expect(merged.map(({ id }) => id)).toEqual(['begun', 'new', 'last', 'old', 'older'])
    expect(mergeServerTasks(listed, merged)).toEqual(merged)

    // The run of 7 January is later than the oldest task listed, 5 January, and would go in front
    // by that measure. Its own schedule is listed back to 8 January, so it goes behind.
    const run = (id: string, updatedAt: string) => ({ ...at(id, updatedAt), scheduledId: 'hourly' })
    const runs = [run('run', '2026-01-08'), ...listed]
    const all = mergeServerTasks(runs, [...runs, run('earlier run', '2026-01-07')])
    expect(all.map(({ id }) => id)).toEqual(['run', 'new', 'last', 'earlier run'])
  })

  test.each([
    ['the window holds none', '', 'u1 a1', 'u1 a1', 'idle'],
    ['the server has more answers', 'u1 a1 u2', 'u1 a1 u2 a2', 'u1 a1 u2 a2', 'idle'],
    ['a turn streams', 'u1 live', 'u1 a1 u2 a2', 'u1 live', 'active'],
    ['the window has as many', 'u1 a1 error', 'u1 a1', 'u1 a1 error', 'active'],
  ])('takes the richer messages when %s', (_name, local, server, messages, status) => {
    const [merged] = mergeServerTasks(
      [task('t', server, { status: 'idle' })],
      [task('t', local, { status: 'active' })],
    )
    // With one answer on each side the window keeps its rows and its status. With one against two
    // the server's are taken.
    expect(merged && words(merged.messages)).toBe(messages)
    expect(merged?.status).toBe(status)
  })

  test('keeps what was chosen here, and the later time', () => {
    const server = { model: 'a', reasoningEffort: 'high', updatedAt: '2026-01-02T00:00:00Z' }
    const merge = (local: Partial<TaskRecord>) =>
      mergeServerTasks([task('t', '', server)], [task('t', '', local)])[0]
    // An empty effort is a choice and wins over "high", since only null and undefined give way.
    // The time 1 is far earlier than the server's, so the server's stays.
    expect(merge({ reasoningEffort: '', updatedAt: 1 })).toMatchObject({
      ...server,
      reasoningEffort: '',
    })
    expect(merge({ model: 'b', updatedAt: '2026-01-03T00:00:00Z' })).toMatchObject({
      model: 'b',
      updatedAt: '2026-01-03T00:00:00Z',
    })
  })
})
