import { expect, it, vi } from 'vitest'
import { asRecord, type JsonRecord, recordsOf } from '../../../shared/json'
import { startTestServer } from '../../testing'
import type { TestServer } from '../../testing'
import { follow, gitIn, testFolder, writeFiles } from '../../testing/coding'

vi.stubEnv('BRISEL_AGENT_SPEED', '1000')

const ACCOUNT = { connector_id: 'github', method: 'fine-grained-pat', name: '' }

/** A task on the practice bakery that is about its first issue, with something to deliver. */
async function beginTask(server: TestServer) {
  const { json } = server
  await json('PUT', '/coding/git/identity', { name: 'Ada', email: 'ada@example.org' })
  const connect = (api_key: string) => {
    const values = { user_label: 'Ada', api_key }
    return json('POST', '/connectors/connections/validate-and-save', { ...ACCOUNT, values })
  }
  expect(await connect('wrong')).toMatchObject({ detail: 'GitHub refused this key.' })
  const account = await connect('right')
  const on = { provider: 'github', connection_name: account.name }
  const [repository] = recordsOf(
    (await json('GET', `/coding/github/repositories?connection_name=${account.name}&page=1`)).items,
  )
  const [issue] = recordsOf((await json('POST', '/coding/work-items/search', on)).items)
  const context = await json('POST', '/coding/source-context', { ...on, url: issue?.url })
  const project = await json('POST', '/coding/projects', {
    name: 'Bakery',
    connections: [{ provider: 'github', name: account.name, label: 'Ada' }],
    resources: [
      { id: 'bakery', name: 'bakery', kind: 'repository', source_url: repository?.clone_url },
    ],
  })
  const { id } = await json('POST', '/coding/sessions', {
    project_id: project.id,
    prompt: '/scenes',
    engine_id: 'practice',
    source_contexts: [context],
  })
  const task = await follow(server, String(id))
  expect(task.status).toBe('completed')
  writeFiles(String(task.workspace_path), { 'ORDERS.md': 'Added up by `totalOf`.\n' })
  return {
    path: `/coding/sessions/${String(id)}`,
    id: String(id),
    account: account.name,
    context,
    task,
  }
}

const itemIn = (plan: JsonRecord) => recordsOf(plan.items)[0] ?? {}

const until = async (server: TestServer, path: string, expected: JsonRecord) => {
  let item: JsonRecord = {}
  await vi.waitFor(
    async () => {
      item = itemIn(await server.json('GET', `${path}/delivery`))
      expect(asRecord(item.pull_request_status)).toMatchObject(expected)
    },
    { timeout: 60_000, interval: 300 },
  )
  return item
}

const draftOf = (item: JsonRecord) => ({
  folder_id: item.folder_id,
  head_revision: item.head_revision,
  base_branch: item.base_branch,
  task_branch: item.task_branch,
  remote_url: item.remote_url,
  title: 'How orders are added up',
  body: '',
})

it('brings a change from an issue to the main branch, and has a failing check mended once', async () => {
  const root = testFolder()
  let server = await startTestServer({ root })
  const { path, id, account, context, task } = await beginTask(server)
  const gone = await server.call('DELETE', `/coding/projects/${String(task.project_id)}`)
  expect(gone.status).toBe(409)
  const on = { connection_name: account, confirmed: true }
  expect(itemIn(await server.json('GET', `${path}/delivery`)).status).toBe('needs_commit')
  await server.json('POST', `${path}/commit`, { message: 'Write it down' })
  const ready = itemIn(await server.json('GET', `${path}/delivery`))
  expect(ready).toMatchObject({ status: 'ready', base_branch: 'main' })

  const drafts = [draftOf(ready)]
  const open = (more: JsonRecord) =>
    server.json('POST', `${path}/draft-pull-requests`, { drafts, ...on, ...more })
  expect(await open({ confirmed: false })).toHaveProperty('detail')
  const old = { ...draftOf(ready), head_revision: task.base_revision }
  expect(recordsOf((await open({ drafts: [old] })).items)).toMatchObject([{ status: 'failed' }])
  const [first] = recordsOf((await open({})).items)
  expect(first).toMatchObject({
    status: 'published',
    external_url: expect.stringMatching(/pull\/3$/),
  })
  expect(recordsOf((await open({})).items)).toEqual([first])

  const failing = await until(server, path, { state: 'draft', ci_state: 'failing' })
  const status = asRecord(failing.pull_request_status)
  const check = recordsOf(status.checks).find(({ state }) => state === 'failing') ?? {}
  expect(check.annotations).toContainEqual(expect.objectContaining({ path: 'test/order.test.js' }))

  const claim = async () => {
    const fingerprint = `${String(status.url)}:${String(status.updated_at)}:${String(check.id)}`
    return server.json('POST', `${path}/delivery-automation/claim`, { fingerprint })
  }
  expect(await claim()).toMatchObject({ claimed: false })
  await server.json('PUT', `${path}/delivery-policy`, { fix_failing_checks: true })
  const both = await Promise.all([claim(), claim()])
  expect(both.filter(({ claimed }) => claimed)).toHaveLength(1)
  server.kill()
  server = await startTestServer({ root })
  expect(await claim()).toMatchObject({ claimed: false, attempts: 1, limit: 2 })
  const prompt = `Fix the failing GitHub check “${String(check.name)}” on ${String(status.url)}. Use the evidence.`
  await server.json('POST', `${path}/turns`, { prompt })
  await follow(server, id)

  const target = { ...on, target_url: status.url }
  const act = (action: string) =>
    server.json('POST', `${path}/pull-request-action`, { ...target, action })
  await until(server, path, { state: 'draft', ci_state: 'passing' })
  expect(await act('merge')).toHaveProperty('detail')
  expect(await act('ready')).toMatchObject({ state: 'open', review_state: 'approved' })
  expect(await act('merge')).toMatchObject({ state: 'merged' })

  const issue = { ...on, provider: 'github', target_url: context.url }
  await server.json('POST', `${path}/publish`, { ...issue, action: 'result', text: 'Done.' })
  await server.json('POST', `${path}/source-action`, { ...issue, action: 'complete' })
  const about = { provider: 'github', connection_name: account, url: context.url }
  const closed = await server.json('POST', '/coding/source-context', about)
  expect(closed).toMatchObject({
    state: 'closed',
    comments: [{}, { body: 'Done.', author: 'Ada' }],
  })
  const { deliveries } = await server.json('GET', path)
  expect(recordsOf(deliveries).map(({ action }) => action)).toEqual([
    'draft_pull_request',
    'draft_pull_request',
    'result',
    'complete_source',
  ])
})

it('merges nothing that a colleague has remarks on, or that has a conflict', async () => {
  const server = await startTestServer()
  const { path, account, task } = await beginTask(server)
  const copy = String(task.workspace_path)
  const on = { connection_name: account, confirmed: true }
  const deliver = async () => {
    await server.json('POST', `${path}/commit`, { message: 'Change the readme' })
    const item = itemIn(await server.json('GET', `${path}/delivery`))
    await server.json('POST', `${path}/draft-pull-requests`, { drafts: [draftOf(item)], ...on })
  }
  writeFiles(copy, {
    'README.md': 'Ours\n',
    'Über uns.md': 'We bake.\nTODO: more\n',
    'package.json': '{"scripts":{"test":"true"}}',
  })
  await deliver()
  const { external_url: url } = await until(server, path, { ci_state: 'passing' })
  const act = (action: string, more = {}) =>
    server.json('POST', `${path}/pull-request-action`, { ...on, target_url: url, action, ...more })
  const { review_state, feedback } = await act('ready')
  expect(review_state).toBe('changes_requested')
  const [thread] = recordsOf(feedback)
  expect(thread).toMatchObject({ path: 'Über uns.md', line: 2 })

  // Somebody else is faster, also with the branch itself.
  gitIn(copy, 'fetch', '-q', 'origin')
  gitIn(copy, 'switch', '-q', '--detach', 'origin/main')
  writeFiles(copy, { 'README.md': 'Theirs\n' })
  gitIn(copy, 'commit', '-q', '-a', '-m', 'Theirs')
  gitIn(copy, 'push', '-q', 'origin', 'HEAD:main')
  gitIn(copy, 'switch', '-q', '-')
  expect(await act('resolve_thread', { thread_id: thread?.thread_id })).toMatchObject({
    review_state: 'approved',
  })
  expect((await act('merge')).detail).toMatch(/conflict with main in README\.md/)

  gitIn(copy, 'merge', '-q', '-s', 'ours', '-m', 'Keep ours', 'origin/main')
  await deliver()
  await until(server, path, { review_state: 'approved', ci_state: 'passing', detail: '' })
  expect(await act('merge')).toMatchObject({ state: 'merged' })
})
