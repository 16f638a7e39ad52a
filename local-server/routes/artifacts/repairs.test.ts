import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { asRecord, asText } from '../../../shared/json'
import { calls, says, startTestProvider } from '../../models/test-provider'
import { startTestServer } from '../../testing'

test('a change for a comment waits for a decision, and takes nothing newer with it unasked', async () => {
  const provider = await startTestProvider([
    calls('create_file', { title: 'List', filename: 'list.md', content: '- milk' }),
    says('Made'),
    calls('change_file', { file: 'list.md', content: '- oat milk', summary: 'Oats' }),
    says('It says oat milk now.'),
    says('Nothing to do.'),
  ])
  const { call, json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const [made] = (await say('A list', { conversation: 'task-1' })).flatMap(({ artifact }) =>
    artifact ? [asRecord(artifact)] : [],
  )
  const workspace = `/artifacts/workspace/local/${asText(made?.id)}`
  const headId = async () => asRecord((await json('GET', workspace)).revision).id
  const repairs = `${workspace}/agent-repairs`
  const start = async () =>
    json('POST', repairs, {
      expectedRevisionId: await headId(),
      commentThreadId: 'thread-1',
      conversationId: 'task-1',
      thread: [{ text: 'No cow’s milk' }],
    })

  const { prompt, repair } = await start()
  const path = `${repairs}/${asText(asRecord(repair).id)}`
  expect((await start()).detail).toMatchObject({ commentThreadId: 'thread-1' })
  expect((await call('POST', `${workspace}/quick-edits`, { message: 'More' })).status).toBe(409)
  await say(asText(prompt), { conversation: 'task-1' })
  expect(await json('GET', path)).toMatchObject({
    repair: { status: 'ready', superseded: false },
    compare: { before: { content: '- milk' }, after: { content: '- oat milk' } },
  })

  await json('PUT', workspace, { content: '- soy milk' })
  expect(await json('GET', workspace)).toMatchObject({ repair: { superseded: true } })
  const refused = await call('POST', `${path}/decision`, { status: 'rejected' })
  expect(refused.status).toBe(409)
  const decision = { status: 'rejected', expectedHeadRevisionId: await headId() }
  expect(await json('POST', `${path}/decision`, decision)).toMatchObject({ status: 'rejected' })
  expect(await json('GET', workspace)).toMatchObject({ content: '- milk' })

  const second = await start()
  await say(asText(second.prompt), { conversation: 'task-1' })
  expect(await json('GET', workspace)).toMatchObject({ repair: { status: 'no_change' } })
})

test('a letter is as it was, byte by byte, once a change of it was taken back', async () => {
  const provider = await startTestProvider([
    calls('create_file', { title: 'Offer', filename: 'offer.docx', content: 'Rye bread' }),
    says('Made'),
    calls('create_file', { title: 'Offer', filename: 'offer.docx', content: 'Oat bread' }),
    says('Changed'),
  ])
  const { call, json, say, origin } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const [made] = (await say('An offer', { conversation: 'task-1' })).flatMap(({ artifact }) =>
    artifact ? [asRecord(artifact)] : [],
  )
  const workspace = `/artifacts/workspace/local/${asText(made?.id)}`
  const before = await readFile(asText(made?.path))
  const started = await json('POST', `${workspace}/agent-repairs`, {
    expectedRevisionId: asRecord((await json('GET', workspace)).revision).id,
    conversationId: 'task-1',
    thread: [{ text: 'Not rye' }],
  })
  await say(asText(started.prompt), { conversation: 'task-1' })
  expect(await readFile(asText(made?.path))).not.toEqual(before)
  const path = `${workspace}/agent-repairs/${asText(asRecord(started.repair).id)}`
  const { compare } = await json('GET', path)
  const old = asText(asRecord(asRecord(compare).before).contentUrl)
  const shown = await call('GET', old.replace('/api/v1', ''))
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(before)
  expect((await fetch(origin + old)).status).toBe(401)
  await json('POST', `${path}/decision`, { status: 'rejected' })
  expect(await readFile(asText(made?.path))).toEqual(before)
})
