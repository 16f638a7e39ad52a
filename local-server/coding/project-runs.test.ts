import { expect, it, vi } from 'vitest'
import { asRecord, recordsOf } from '../../shared/json'
import { startTestServer } from '../testing'
import { follow, testRepository } from '../testing/coding'

const SERVER = `require('node:http').createServer((_, answer) => answer.end('Bread'))
  .listen(process.argv[1], 'localhost')`

it('serves a project’s own page for a task, until the task is put away', async () => {
  const server = await startTestServer()
  const { json, call } = server
  const run = (id: string, argv: readonly string[]) => ({ id, label: 'Run', phase: 'run', argv })
  const project = await json('POST', '/coding/projects', {
    name: 'Shop',
    environment: { variables: {}, port_names: ['PORT'] },
    resources: [
      {
        id: 'shop',
        name: 'shop',
        kind: 'local_folder',
        path: testRepository({ 'a.txt': 'a' }),
        commands: [
          run('page', ['node', '-e', SERVER, '$PORT']),
          run('missing', ['no-such-program']),
        ],
      },
    ],
  })
  const wish = { project_id: project.id, prompt: '/scenes', engine_id: 'practice' }
  const { id } = await json('POST', '/coding/sessions', wish)
  await follow(server, String(id))
  const path = `/coding/sessions/${String(id)}`
  const start = (command: string) =>
    call('POST', `${path}/project-actions/run`, { resource_id: 'shop', command_id: command })
  const actions = () => json('GET', `${path}/project-actions`)
  expect(await actions()).toMatchObject({ preview_url: null, preview_pending: false })
  expect(recordsOf((await actions()).items)[0]).toMatchObject({ id: 'page', resource_name: 'shop' })
  expect((await start('missing')).status).toBe(409)

  const first = asRecord(await (await start('page')).json())
  // Once more, in the same terminal: the first one gives its port back.
  expect(await (await start('page')).json()).toMatchObject({ terminal_id: first.terminal_id })
  expect(recordsOf((await json('GET', `${path}/terminals`)).items)).toHaveLength(1)
  let address = ''
  await vi.waitFor(async () => {
    address = String((await actions()).preview_url)
    expect(await (await fetch(address)).text()).toBe('Bread')
  })

  // Whoever restarts its terminal gets the page again, and no shell.
  const terminal = `${path}/terminals/${String(first.terminal_id)}`
  await json('POST', `${terminal}/stop`)
  await expect(fetch(address)).rejects.toThrow()
  expect(
    await json('POST', `${terminal}/start`, { cols: 90, rows: 20, shell: 'bash' }),
  ).toMatchObject({ status: 'running' })
  await vi.waitFor(async () => {
    address = String((await actions()).preview_url)
    expect(await (await fetch(address)).text()).toBe('Bread')
  })
  await json('POST', `${path}/archive`)
  await vi.waitFor(() => expect(fetch(address)).rejects.toThrow())
})
