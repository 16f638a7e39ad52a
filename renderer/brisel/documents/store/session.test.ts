/*
 * Drives a DocSession against an in-memory server that can be told to fail, with a fake clock in
 * place of real waiting. A test typically sets failWith, makes edits, moves the clock with later,
 * and compares what the session shows with what the server holds or the journal left in
 * localStorage. Edits made in a row without an await are still unanswered when the next one comes,
 * and several tests depend on that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { blocksById, type DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { applyDocOps } from '../../../../shared/documents/operations/applier'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { ApiError } from '../../api'
import type { DocBatch } from '../api/documents-api'
import type { StreamHandlers } from '../../api/event-stream'
import { openJournal } from './journal'
import { DocSession } from './session'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // The journal outlives a session, and the tests share the document id doc, so a record left here
  // would be taken over by the next test.
  localStorage.clear()
})

const write = (text: string): DocOp => ({ op: 'update', id: 'a', set: { text } })

/** A server with one paragraph, which can be away, and refuse. */
function startServer() {
  const blocks = [createBlock('paragraph', { id: 'a', text: 'One' })]
  const server = {
    doc: { title: 'Notes', rev: 1, tabs: [{ id: 't', title: 'Notes', blocks }] } as DocRecord,
    failWith: null as ApiError | null,
    posts: [] as readonly DocBatch[],
    stream: null as StreamHandlers | null,
  }
  const open = (documentId = 'doc') => {
    const session = new DocSession(
      {
        // Only status 0 and 404 stop reading as well. Under 503, 507 or 413 the document can still
        // be fetched while posts fail.
        fetchDoc: () =>
          [0, 404].includes(server.failWith?.status ?? -1)
            ? Promise.reject(server.failWith)
            : Promise.resolve({ doc: server.doc, capabilities: null, card: null }),
        followDoc: (handlers) => {
          server.stream = handlers
          return () => undefined
        },
        // With no version to fetch, findSaved can judge an unanswered batch only by the current
        // document.
        fetchDocVersion: () => Promise.reject(new ApiError('gone', { status: 404 })),
        postDocOps: (batch) => {
          // Noted before the refusal, so the length of posts counts failed attempts too.
          server.posts = [...server.posts, batch]
          if (server.failWith) return Promise.reject(server.failWith)
          const before = blocksById(server.doc).get('a')
          const doc = applyDocOps(server.doc, batch.ops, batch.tab)
          if (!doc) return Promise.reject(new ApiError('conflict', { status: 409 }))
          // Each accepted post raises the revision by one, because the session tells old documents
          // from new ones by it.
          server.doc = { ...doc, rev: doc.rev + 1 }
          const text = before?.type === 'paragraph' ? before.text : ''
          // Putting back the former text of block a is a full inverse only because the tests post
          // nothing but write operations.
          return Promise.resolve({ doc: server.doc, undo: [write(text)] })
        },
      },
      (clientId) => openJournal(documentId, clientId),
    )
    session.open()
    return session
  }
  const text = () => {
    const block = blocksById(server.doc).get('a')
    return block?.type === 'paragraph' ? block.text : null
  }
  // Assigns onto the same object that the closures read. With a copy, setting failWith in a test
  // would not reach postDocOps.
  return Object.assign(server, { open, text })
}

/**
 * Also lets pending promises settle. The default of 10 ms stays far below the first retry delay of
 * 1000 ms, so no retry fires in it.
 */
const later = (ms = 10) => vi.advanceTimersByTimeAsync(ms)
const shown = (session: DocSession) => {
  const { doc } = session.state.get()
  const block = doc && blocksById(doc).get('a')
  return block?.type === 'paragraph' ? block.text : null
}

test('while the server is away, edits stay in view, and are saved in order once it is back', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('away', { status: 503 })
  for (const text of ['One two', 'One two three']) void session.apply([write(text)])
  await later()
  expect(shown(session)).toBe('One two three')
  expect(session.state.get()).toMatchObject({ saving: true, writeError: { code: 'offline' } })
  server.failWith = null
  // The first retry is due 1000 ms after the failure. Once the first edit is saved, the second
  // follows without a further wait.
  await later(1000)
  expect(server.text()).toBe('One two three')
  expect(session.state.get()).toMatchObject({ saving: false, writeError: null })
})

test('a full disk loses no edit, however long it stays full', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('no room', { status: 507 })
  void session.apply([write('One two')])
  // Waits grow to 8 seconds at most, so an hour holds some 450 attempts. A failure that counted
  // towards MOST_FAILURES would have ended in giving up long before.
  await later(3_600_000)
  expect(shown(session)).toBe('One two')
  expect(session.state.get()).toMatchObject({ writeError: { code: 'offline', status: 507 } })
  server.failWith = null
  // The longest wait between two attempts, so one is sure to fall within it.
  await later(8000)
  expect(server.text()).toBe('One two')
})

test('what was written in a document that somebody deleted stays in view', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('gone', { status: 404 })
  void session.apply([write('One two')])
  await later(3_600_000)
  void session.apply([write('One two three')])
  await later(3_600_000)
  expect(shown(session)).toBe('One two three')
  expect(session.state.get().writeError).toBe(server.failWith)
  // Once the document is known to be gone the saver is held up: neither a retry nor the second
  // edit goes out, even after two hours.
  expect(server.posts).toHaveLength(1)
})

test('who only reads a document hears that it is gone', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('gone', { status: 404 })
  // Nothing is posted in this test, so the 404 can reach the session only through a fetch after
  // the stream is lost.
  server.stream?.onLost?.(false)
  await later()
  expect(shown(session)).toBe('One')
  expect(session.state.get().writeError).toBe(server.failWith)
})

test('what was typed in a window that was closed is saved by the next one', async () => {
  const server = startServer()
  const first = server.open()
  await later()
  server.failWith = new ApiError('away', { status: 0 })
  void first.apply([write('One two')])
  // The journal keeps queued changes before typed ones, so the longer text is laid on last and
  // wins in the next window.
  first.noteTyping('a', [write('One two thr')], null)
  await later()
  server.failWith = null
  const second = server.open()
  // Stays below the 1000 ms after which the first session would try again, so what reaches the
  // server comes from the second.
  await later(100)
  expect(shown(second)).toBe('One two thr')
  expect(server.text()).toBe('One two thr')
  expect(Object.keys(localStorage).filter((key) => key.includes(second.clientId))).toEqual([])
})

test('a change that is refused for good is told, and can be tried again', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('too large', { status: 413, code: 'too_big' })
  // 413 is a final refusal: the batch is dropped at once and settled with null, which is what
  // apply answers.
  expect(await Promise.all([session.apply([write('Long')]), later()])).toEqual([
    null,
    expect.anything(),
  ])
  expect(shown(session)).toBe('One')
  // A final refusal shows the server's own error, not the offline one that stands for a change
  // still waiting.
  expect(session.state.get().writeError?.code).toBe('too_big')
  server.failWith = null
  await Promise.all([session.redo(), later()])
  expect(server.text()).toBe('Long')
})

test('undo and redo go step by step, and leave alone what the agent wrote since', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  for (const text of ['One two', 'One two three']) await session.apply([write(text)])
  expect(await session.undo()).toBe('done')
  expect(shown(session)).toBe('One two')
  expect(await session.redo()).toBe('done')
  expect(shown(session)).toBe('One two three')

  const doc = applyDocOps(server.doc, [write('By the agent')])
  const event = { type: 'doc.updated', by: 'agent', touched: { t: ['a'] } }
  // The handler is not awaited, so the new state has to be there as soon as it returns. The flash
  // time can be compared exactly because the fake clock stands still.
  void server.stream?.onEvent({ ...event, doc: { ...doc, rev: server.doc.rev + 1 } })
  expect(session.state.get()).toMatchObject({
    agentActive: true,
    flash: new Map([['a', Date.now()]]),
  })
  // The text is no longer the one that the last change wrote, so undo reports changed and leaves
  // it.
  expect(await session.undo()).toBe('changed')
  expect(shown(session)).toBe('By the agent')
  await later(4000)
  expect(session.state.get()).toMatchObject({ agentActive: false, flash: new Map() })
})

test('presses that are faster than the server count one after the other', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  for (const text of ['One two', 'One two three']) void session.apply([write(text)])
  expect(await Promise.all([session.undo(), session.undo()])).toEqual(['done', 'done'])
  expect(server.text()).toBe('One')
  void session.redo()
  // From One, the pending redo gives One two, the undo One again, and the last redo One two.
  expect(await Promise.all([session.undo(), session.redo()])).toEqual(['done', 'done'])
  expect(server.text()).toBe('One two')
})

test('without a line, undo takes back what was not sent yet', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  server.failWith = new ApiError('away', { status: 0 })
  void session.apply([write('One two')])
  await later()
  void session.apply([write('One two three')])
  // Nothing moves the clock here, so undo has to answer without waiting for the retry.
  expect(await session.undo()).toBe('done')
  expect(shown(session)).toBe('One two')
})

test('the window’s own echo changes nothing, and an old event neither', async () => {
  const server = startServer()
  const session = server.open()
  await later()
  const before = session.state.get()
  const doc = { ...server.doc, title: 'Other', rev: 9 }
  // Revision 9 is newer than the 1 held, so only the client id can be why this is ignored. The
  // next event turns it round: a foreign id with a revision that is not newer.
  void server.stream?.onEvent({ type: 'doc.updated', doc, clientId: session.clientId })
  void server.stream?.onEvent({ type: 'doc.updated', doc: { ...doc, rev: 1 }, clientId: 'other' })
  // Compares identity: an ignored event must not even replace the state object.
  expect(session.state.get()).toBe(before)
  void server.stream?.onEvent({ type: 'doc.updated', doc, clientId: 'other' })
  expect(session.state.get().doc?.title).toBe('Other')
})

test('what is typed is kept while it becomes a change, and forgotten once that is saved', async () => {
  const kept = () =>
    Object.keys(localStorage).some((key) => localStorage.getItem(key)?.includes('One two'))
  const server = startServer()
  const session = server.open()
  await later()
  session.noteTyping('a', [write('One two')], null)
  // Emptying the journal is put off to a microtask. An await between here and apply would let it
  // run and remove the record, whereas apply in the same turn fills the journal again and the
  // removal does nothing.
  session.noteTyping('a', [], null)
  // The app may end here.
  expect(kept()).toBe(true)
  void session.apply([write('One two')])
  expect(kept()).toBe(true)
  await later()
  expect([server.text(), kept()]).toEqual(['One two', false])
})
