import { expect, test } from 'vitest'
import { asRecord, recordsOf } from '../../../shared/json'
import { calls, piece, says, startTestProvider } from '../../models/test-provider'
import { readTurn, startTestServer } from '../../testing'

test('a change asked for beside an artifact is made, shown in its chat, and taken back', async () => {
  const provider = await startTestProvider([
    calls('create_file', { title: 'List', filename: 'list.md', content: '- milk' }),
    says('Made'),
    calls('change_file', {
      file: 'list.md',
      changes: [{ old: 'milk', new: 'oat milk' }],
      summary: 'Oats',
    }),
    says('It says oat milk now.'),
    says('Two litres will do.'),
    says('CHAT – not about this list.'),
    [
      piece({ content: 'I change it.' }),
      ...calls('change_file', { file: 'list.md', content: '- tea', summary: 'Tea' }),
    ],
    says(''),
  ])
  const { call, json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const [made] = (await say('A list', { conversation: 'task-1' })).flatMap(({ artifact }) =>
    artifact ? [asRecord(artifact)] : [],
  )
  const workspace = `/artifacts/workspace/local/${String(made?.id)}`
  const ask = async (message: string, more = {}) =>
    readTurn(
      await call('POST', `${workspace}/quick-edits`, {
        message,
        conversationId: 'task-1',
        ...more,
      }),
    )

  const events = await ask('No cow’s milk', { expectedRevisionId: made?.revisionId })
  expect(events.map(({ type, stage }) => stage ?? type)).toEqual([
    'route',
    'reading',
    'writing',
    'done',
  ])
  const end = events.at(-1)
  expect(end).toMatchObject({ status: 'applied', summary: 'It says oat milk now.', undoable: true })
  expect(await json('GET', workspace)).toMatchObject({ content: '- oat milk' })
  const card = async () => {
    const { items } = await json('GET', '/conversations/task-1/items')
    return recordsOf(recordsOf(items).at(-1)?.events)[0]
  }
  expect(await card()).toMatchObject({
    kind: 'quick_edit_group',
    edits: [{ request: 'No cow’s milk' }],
  })

  const undo = `${workspace}/quick-edits/${String(end?.editId)}/undo`
  expect(await json('POST', undo, {})).toMatchObject({ revision: { number: 3 } })
  expect(await json('GET', workspace)).toMatchObject({ content: '- milk' })
  expect(await card()).toMatchObject({ edits: [{ undone: true }] })
  expect((await json('POST', undo, {})).detail).toMatchObject({ reason: 'already_undone' })

  expect((await ask('How much?')).at(-1)).toMatchObject({
    status: 'reply',
    summary: 'Two litres will do.',
  })
  expect((await ask('Order it')).at(-1)).toMatchObject({ status: 'agent' })
  expect((await ask('Tea')).at(-1)).toMatchObject({ status: 'applied', summary: 'Tea' })
  const stale = await call('POST', `${workspace}/quick-edits`, {
    message: 'More',
    expectedRevisionId: made?.revisionId,
  })
  expect([stale.status, await stale.json()]).toMatchObject([
    409,
    { detail: { currentRevision: { number: 4 } } },
  ])
})

test('a change is taken back at once, also while the agent works in its chat', async () => {
  const provider = await startTestProvider([
    calls('create_file', { title: 'List', filename: 'list.md', content: '- milk' }),
    says('Made'),
    calls('change_file', { file: 'list.md', changes: [{ old: 'milk', new: 'tea' }] }),
    says('It says tea now.'),
    { says: '', ends: 'never' },
  ])
  const { call, json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const chat = { conversation: 'task-1' }
  const made = (await say('A list', chat)).find(({ artifact }) => artifact)?.artifact
  const workspace = `/artifacts/workspace/local/${String(asRecord(made).id)}`
  const request = { message: 'Tea', conversationId: 'task-1' }
  const end = (await readTurn(await call('POST', `${workspace}/quick-edits`, request))).at(-1)

  const turn = call('POST', '/responses', { input: 'Plan the trip', stream: true, ...chat })
  await expect.poll(() => provider.seen).toHaveLength(5)
  const undo = `${workspace}/quick-edits/${String(end?.editId)}/undo`
  expect(await json('POST', undo, {})).toMatchObject({ revision: { number: 3 } })

  await json('POST', '/responses/cancel', { conversation_id: 'task-1' })
  await readTurn(await turn)
  const isTold = async () => JSON.stringify(await json('GET', '/conversations/task-1/items'))
  await expect.poll(isTold).toContain('"undone":true')
})

test('without a model the request goes to the chat', async () => {
  const { call, json, say } = await startTestServer()
  await say('/scenario document')
  const [made] = recordsOf((await json('GET', '/artifacts/')).list)
  const workspace = `/artifacts/workspace/local/${String(made?.id)}`
  expect(await json('GET', workspace)).toMatchObject({ capabilities: { quickEditDirect: false } })
  const events = await readTurn(
    await call('POST', `${workspace}/quick-edits`, { message: 'Shorter' }),
  )
  expect(events).toMatchObject([{ type: 'done', status: 'agent' }])
})
