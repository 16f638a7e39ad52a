import { createHmac } from 'node:crypto'
import { readdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { dirname, join } from 'node:path'
import { text as streamText } from 'node:stream/consumers'
import { describe, expect, test, vi } from 'vitest'
import { asText, recordsOf } from '../shared/json'
import { APP_SECRET, startTestServer, turnEvents } from './testing'

describe('who may ask', () => {
  test('the health answer needs no key and proves the launch', async () => {
    const { origin } = await startTestServer()
    const challenge = 'f'.repeat(64)
    const answer = await fetch(`${origin}/api/v1/health/`, {
      headers: { 'X-Brisel-App-Challenge': challenge },
    })
    expect(await answer.json()).toMatchObject({
      owner: 'tester',
      app_secret_protocol: 2,
      app_secret_proof: createHmac('sha256', APP_SECRET).update(challenge).digest('hex'),
      server_version: '1.2.3',
      config_ready: true,
    })
  })

  test('everything else needs the key, and a previewed page changes nothing', async () => {
    const { origin, call } = await startTestServer()
    expect((await fetch(`${origin}/api/v1/conversations/`)).status).toBe(401)
    expect((await fetch(`${origin}/api/v1/no-such-route`)).status).toBe(401)
    expect((await call('GET', '/no-such-route')).status).toBe(404)
    const fromFrame = await fetch(`${origin}/api/v1/settings/`, {
      method: 'PUT',
      headers: { Authorization: `Bearer ${'b'.repeat(64)}`, Origin: 'null' },
      body: '{}',
    })
    expect(fromFrame.status).toBe(403)
  })

  test('a stored key is hidden in the list and shown to the window alone', async () => {
    const { origin, json } = await startTestServer()
    await json('PUT', '/settings/anthropic_api_key', { value: 'sk-test' })
    const { list: settings } = await json('GET', '/settings/')
    const row = recordsOf(settings).find(({ key }) => key === 'anthropic_api_key')
    expect(row).toMatchObject({ value: '***', is_set: true, is_sensitive: true })
    expect(await json('GET', '/settings/reveal-key/anthropic')).toEqual({ value: 'sk-test' })
    const withoutProof = await fetch(`${origin}/api/v1/settings/reveal-key/anthropic`, {
      headers: { Authorization: `Bearer ${'b'.repeat(64)}` },
    })
    expect(withoutProof.status).toBe(403)
  })

  test('the account counts as the hosted provider’s key, so that another one takes no work from it', async () => {
    const { json } = await startTestServer()
    const hostedKey = async () =>
      recordsOf((await json('GET', '/settings/')).list).find(({ key }) => key === 'quorl_api_key')
    expect(await hostedKey()).toMatchObject({ is_set: false })
    await json('PUT', '/runtime-credential/quorl', { value: 'token' })
    expect(await hostedKey()).toMatchObject({ value: '***', is_set: true })
  })
})

test('an address that is none ends nothing', async () => {
  const { origin, call } = await startTestServer()
  const { port, hostname } = new URL(origin)
  const socket = connect(Number(port), hostname)
  socket.end('GET // HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n')
  expect(await streamText(socket)).toMatch(/^HTTP\/1.1 400/)
  expect((await call('GET', '/settings/')).status).toBe(200)
})

describe('what a killed server leaves', () => {
  test('comes back whole, with the unfinished answer marked as broken off', async () => {
    const first = await startTestServer()
    const done = await first.say('/scenario hello')
    const id = asText(done[0]?.conversation_id)
    await first.json('PUT', '/settings/tone', { value: 'plain' })
    const stream = turnEvents(
      await first.call('POST', '/responses', { input: '/scenario question', conversation: id }),
    )
    for await (const event of stream) if (event.type === 'response.ask_user') break
    await new Promise((resolve) => setTimeout(resolve, 400))

    const second = await startTestServer({ root: first.root })
    const { items } = await second.json('GET', `/conversations/${id}/items`)
    expect(recordsOf(items).map(({ role }) => role)).toEqual([
      'user',
      'assistant',
      'user',
      'assistant',
    ])
    expect(recordsOf(recordsOf(items).at(-1)?.events).at(-1)).toMatchObject({
      type: 'response.failed',
      code: 'turn_lost',
    })
    const { list: settings } = await second.json('GET', '/settings/')
    expect(recordsOf(settings).find(({ key }) => key === 'tone')).toMatchObject({ value: 'plain' })
    first.kill()
  })
})

test('what the page changes is there after a restart', async () => {
  const first = await startTestServer()
  const { root } = first
  const project = await first.json('POST', '/projects/', { name: 'Küche' })
  const task = await first.json('POST', '/conversations/', { topic: 'Menu', project: 'Küche' })
  await first.say('/scenario notes', { conversation: task.id })
  const [artifact] = recordsOf(
    (await first.json('GET', `/artifacts/?project_id=${project.id}`)).list,
  )
  const at = `/artifacts/workspace/${asText(project.id)}/${asText(artifact?.id)}`
  const kept = [
    ['PATCH', `/projects/${asText(project.id)}`, { name: 'Kitchen' }, '/projects/', 'Kitchen'],
    [
      'PATCH',
      `/conversations/${asText(task.id)}`,
      { title: 'Summer' },
      '/conversations/',
      'Summer',
    ],
    ['PUT', at, { content: '# Baking' }, at, '# Baking'],
    [
      'PUT',
      '/projects/Kitchen/files/a/b.txt',
      { content: 'Rye' },
      '/projects/Kitchen/files',
      'b.txt',
    ],
    ['PUT', '/settings/', { values: { tone: 'plain' } }, '/settings/', '"plain"'],
    ['PUT', '/memory/', { category: 'units', content: 'Metric' }, '/memory/', 'Metric'],
    ['POST', '/pins/', { item_id: task.id, title: 'Summer' }, '/pins/', asText(task.id)],
    ['POST', '/skills', { label: 'Proofing' }, '/skills/', 'Proofing'],
    [
      'POST',
      `/conversations/${asText(task.id)}/folders`,
      { path: root },
      `/conversations/${asText(task.id)}/folders`,
      root,
    ],
  ] as const
  for (const [method, path, body] of kept) {
    expect([path, (await first.call(method, path, body)).ok]).toEqual([path, true])
  }
  first.kill()
  const second = await startTestServer({ root })
  for (const [, , , path, shown] of kept) {
    expect(await (await second.call('GET', path)).text()).toContain(shown)
  }
})

test('a damaged file is put aside, and never written over', async () => {
  const first = await startTestServer()
  const file = join(first.root, 'server', 'memory.json')
  await first.json('PUT', '/memory/', { category: 'units', content: 'Metric' })
  await writeFile(file, '[{"id": "half')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const second = await startTestServer({ root: first.root })
  await second.json('PUT', '/memory/', { category: 'units', content: 'Imperial' })
  const aside = (await readdir(dirname(file))).find((name) => name.startsWith('memory.json.aside-'))
  expect(await readFile(join(dirname(file), aside ?? ''), 'utf8')).toContain('half')
})

test('a sign-out takes the keys out of damaged settings, too', async () => {
  const first = await startTestServer()
  const folder = join(first.root, 'server')
  await writeFile(join(folder, 'settings.json'), '{"openai_api_key": "sk-1')
  await writeFile(join(folder, 'settings.json.damaged'), '{"openai_api_key": "sk-0')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const second = await startTestServer({ root: first.root })
  const settings = async () => (await readdir(folder)).filter((name) => name.startsWith('settings'))
  expect(await settings()).toHaveLength(2)
  await second.json('POST', '/settings/logout')
  expect(await settings()).toEqual(['settings.json'])
})

test('a task outlives its damaged record', async () => {
  const first = await startTestServer()
  await first.say('Which flour?', { conversation: 'task-1' })
  first.kill()
  await writeFile(join(first.root, 'server/conversations/task-1/record.json'), '')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const second = await startTestServer({ root: first.root })
  expect((await second.json('GET', '/conversations/')).conversations).toMatchObject([
    { id: 'task-1', title: 'Which flour?' },
  ])
})

test.runIf(process.platform === 'linux')(
  'one record that cannot be read hides no tasks',
  async () => {
    const first = await startTestServer()
    await first.say('Which flour?', { conversation: 'task-1' })
    await first.say('Which oven?', { conversation: 'task-2' })
    first.kill()
    const record = join(first.root, 'server/conversations/task-1/record.json')
    await rm(record)
    // As on a disk with faults, this fails with an error of its own.
    await symlink('/proc/self/mem', record)
    vi.spyOn(console, 'error').mockImplementationOnce(() => {})
    const second = await startTestServer({ root: first.root })
    expect((await second.json('GET', '/conversations/')).conversations).toMatchObject([
      { id: 'task-2', title: 'Which oven?' },
      { id: 'task-1', title: 'Which flour?' },
    ])
    // It may be there again at the next start.
    expect(await readlink(record)).toBe('/proc/self/mem')
  },
)

test.each(['a request', 'a mark left in the store'])(
  'a sign-out by %s takes all that led to a model',
  async (way) => {
    const first = await startTestServer()
    const values = { anthropic_api_key: 'sk-test', openai_base_url: 'http://127.0.0.1:9' }
    await first.json('PUT', '/settings/', { values })
    if (way === 'a request') await first.json('POST', '/settings/logout')
    else await writeFile(join(first.root, '.pending-credential-clear'), '')
    const second = await startTestServer({ root: first.root })
    expect(await second.json('GET', '/settings/reveal-key/anthropic')).toEqual({ value: '' })
    expect(await second.json('POST', '/settings/validate')).toMatchObject({ configReady: false })
    expect(await readdir(first.root)).not.toContain('.pending-credential-clear')
  },
)
