import { expect, test } from 'vitest'
import { asRecord, asText, recordsOf } from '../../../shared/json'
import type { DocOp } from '../../../shared/documents/operations/operation'
import { readDocument } from '../../../shared/documents/read-document'
import { startTestServer, turnEvents, type TestServer } from '../../testing'

/** A server with the document that the agent writes. */
async function openDocument(server: TestServer) {
  await server.say('/scenario doc')
  const [card] = recordsOf((await server.json('GET', '/artifacts/')).list)
  const path = `/docs/local/${asText(card?.id)}`
  const read = async () => {
    const doc = readDocument((await server.json('GET', path)).doc)
    if (!doc) throw new Error('There is no document.')
    return doc
  }
  const change = (...ops: readonly DocOp[]) =>
    server.call('POST', `${path}/ops`, { ops, clientId: 'client_test' })
  return { path, read, change }
}

const kindsOf = (doc: { tabs: readonly { blocks: readonly { type: string }[] }[] }) =>
  doc.tabs.flatMap(({ blocks }) => blocks.map(({ type }) => type))

test('the agent writes a document, and everything in it can be changed and taken back', async () => {
  const server = await startTestServer()
  const { read, change } = await openDocument(server)
  const before = await read()
  expect(kindsOf(before)).toEqual(
    'paragraph heading paragraph table chart heading paragraph numbered numbered numbered quote task task'.split(
      ' ',
    ),
  )
  const blocks = before.tabs[0]?.blocks ?? []
  const [first, second] = blocks
  const table = blocks.find((block) => block.type === 'table')
  if (!first || !second || !table) throw new Error('The document is incomplete.')
  expect(table.columns.map(({ kind }) => kind)).toEqual(['text', 'number', 'date', 'status'])
  const [reason, left] = table.columns.map(({ id }) => id)
  const [row] = table.rows.map(({ id }) => id)
  if (!reason || !left || !row) throw new Error('The table is incomplete.')

  const changes: readonly DocOp[] = [
    { op: 'update', id: first.id, set: { type: 'task', done: true, text: 'Done' } },
    { op: 'update', id: first.id, set: { type: 'callout', title: 'Its first title' } },
    { op: 'insert', position: { after: first.id }, markdown: '# One\n\n- two **bold**\n  - three' },
    { op: 'replace', target: second.id, markdown: 'Instead\n\n---' },
    { op: 'delete', target: [first.id, table.id] },
    { op: 'move', ids: [table.id, first.id], position: { after: second.id } },
    { op: 'update_cell', table: table.id, row, col: left, value: '32' },
    { op: 'add_rows', table: table.id, rows: [{ id: 'r_new', cells: {} }], index: 2 },
    { op: 'delete_rows', table: table.id, rows: table.rows.map(({ id }) => id).slice(1, 3) },
    { op: 'add_column', table: table.id, name: 'Plan', index: 1 },
    { op: 'update_column', table: table.id, col: reason, kind: 'status', name: 'Why' },
    { op: 'delete_column', table: table.id, col: left },
    { op: 'sort_rows', table: table.id, col: left },
    { op: 'add_tab', title: 'Interviews' },
    { op: 'rename_doc', title: 'Churn' },
  ]
  const plain = (doc: Awaited<ReturnType<typeof read>>) =>
    JSON.parse(
      JSON.stringify({ title: doc.title, tabs: doc.tabs }),
      (name: string, value: unknown) =>
        // Who wrote a block last is no part of what is taken back.
        name === 'by' ? undefined : value,
    ) as unknown
  for (const op of changes) {
    const answer = asRecord(await (await change(op)).json())
    expect(plain(await read()), op.op).not.toEqual(plain(before))
    const undone = await change(...(answer.undo as readonly DocOp[]))
    expect(undone.status, op.op).toBe(200)
    expect(plain(await read()), op.op).toEqual(plain(before))
  }
})

test('a column may have an id that names something in every object', async () => {
  const server = await startTestServer()
  const { read, change } = await openDocument(server)
  const table = (await read()).tabs[0]?.blocks.find(({ type }) => type === 'table')
  if (!table) throw new Error('The document has no table.')
  const columns = ['constructor', '__proto__', 'toString'].map((id) => ({
    id,
    name: id,
    kind: 'status',
  }))
  const rows = [{ id: 'r_1', cells: {} }]
  expect((await change({ op: 'update', id: table.id, set: { columns, rows } })).status).toBe(200)
  for (const { id: col } of columns) {
    const cell = { op: 'update_cell', table: table.id, row: 'r_1', col, value: 'Open' } as const
    expect((await change(cell)).status).toBe(200)
    const sort = { op: 'sort_rows', table: table.id, col } as const
    expect((await change(sort)).status).toBe(200)
  }
  expect(JSON.stringify(await read()).split('"Open"')).toHaveLength(7)
})

test('a batch that does not fit changes nothing, and the page learns why', async () => {
  const server = await startTestServer()
  const { read, change, path } = await openDocument(server)
  const before = await read()
  const refused = await change(
    { op: 'rename_doc', title: 'New' },
    { op: 'delete', target: ['b_no'] },
  )
  expect(refused.status).toBe(409)
  expect(asRecord(await refused.json()).detail).toMatchObject({ code: 'conflict' })
  expect(await read()).toEqual(before)
  expect((await server.call('POST', `${path}/ops`, { ops: [{ op: 'explode' }] })).status).toBe(400)
  expect((await server.call('GET', '/docs/local/none')).status).toBe(404)
})

test('who has the document open hears of every change, and knows its own', async () => {
  const server = await startTestServer()
  const { change, path } = await openDocument(server)
  const events = turnEvents(await server.call('GET', `${path}/events`))
  await change({ op: 'rename_doc', title: 'Churn' })
  const { value } = await events.next()
  expect(value).toMatchObject({
    type: 'doc.updated',
    clientId: 'client_test',
    by: 'user',
    doc: { title: 'Churn' },
  })
})

test('an earlier version can be read and restored, and so can the one that it replaced', async () => {
  const server = await startTestServer()
  const { change, read, path } = await openDocument(server)
  await change({ op: 'rename_doc', title: 'Mine' })
  const history = await server.json('GET', `${path}/history`)
  expect(history.current).toMatchObject({ by: 'user' })
  const [earlier] = recordsOf(history.versions)
  expect(earlier).toMatchObject({ by: 'agent' })
  const version = await server.json('GET', `${path}/history/${String(earlier?.rev)}`)
  expect(asRecord(version.doc).title).toBe('Why Team customers left in July')

  const restored = await server.json('POST', `${path}/history/${String(earlier?.rev)}/restore`, {})
  expect((await read()).title).toBe('Why Team customers left in July')
  await server.json('POST', `${path}/history/${String(restored.replacedRev)}/restore`, {})
  expect((await read()).title).toBe('Mine')
})

test('documents leave as files, and survive the server', async () => {
  const server = await startTestServer()
  const { read, path, change } = await openDocument(server)
  const exported = async (format: string) => server.call('GET', `${path}/export?format=${format}`)
  expect(await (await exported('md')).text()).toContain('| Seat minimum of five | 31 |')
  expect(await (await exported('html')).text()).toContain(
    '<strong>did not object to the price</strong>',
  )
  expect((await exported('docx')).headers.get('content-disposition')).toContain('July.docx')
  expect((await exported('exe')).status).toBe(400)

  await change({ op: 'rename_doc', title: 'Kept' })
  const before = await read()
  server.kill()
  const again = await startTestServer({ root: server.root })
  expect(readDocument((await again.json('GET', path)).doc)).toEqual(before)
})

test('a trial can make it slow, refuse, and fail after it has saved', async () => {
  const server = await startTestServer()
  const { read, change } = await openDocument(server)
  const plan = (wish: object) => server.json('PUT', '/docs/trouble', wish)
  await plan({ times: 1, status: 503 })
  expect((await change({ op: 'rename_doc', title: 'One' })).status).toBe(503)
  expect((await read()).title).not.toBe('One')
  await plan({ times: 1, status: 500, afterSaving: true, delayMs: 20 })
  expect((await change({ op: 'rename_doc', title: 'Two' })).status).toBe(500)
  expect((await read()).title).toBe('Two')
  expect((await change({ op: 'rename_doc', title: 'Three' })).status).toBe(200)
})
