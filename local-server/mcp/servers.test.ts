import { expect, test } from 'vitest'
import { openCollection } from '../../node/collection'
import { testFolder } from '../testing/coding'
import { openMcpServers } from './servers'
import { LOCAL, resultOf, startMcpServer, type TestWords } from './testing'

const ID = 'cm-1'
const PATIENCE_MS = 200

async function connect(answer: TestWords) {
  const { url, heard } = await startMcpServer(answer)
  const servers = openMcpServers(openCollection(testFolder(), 'servers'), LOCAL, PATIENCE_MS)
  await servers.create({ id: ID, label: 'Notes', server_url: url, allowed_tools: ['read', 'add'] })
  const offered = async () => (await servers.offers([])).map(({ name }) => name)
  return { server: servers.get(ID), offered, heard }
}

test('a tool that the person finds in the details can be used at once', async () => {
  let names = ['read']
  const { server, offered } = await connect((message, response) =>
    response.end(resultOf(message, { tools: names.map((name) => ({ name })) })),
  )
  expect(await offered()).toEqual(['read'])
  names = ['read', 'add']
  await server?.listTools()
  expect(await offered()).toEqual(names)
})

test('a server that hangs delays one message, and is back once it has answered', async () => {
  let answerAll = () => {}
  const hanging = new Promise<void>((resolve) => {
    answerAll = resolve
  })
  const { offered, heard } = await connect(async (message, response) => {
    await hanging
    response.end(resultOf(message, { tools: [{ name: 'read' }] }))
  })
  expect(await offered()).toEqual([])
  const start = performance.now()
  for (let message = 0; message < 5; message += 1) expect(await offered()).toEqual([])
  expect(performance.now() - start).toBeLessThan(PATIENCE_MS)
  expect(heard.filter(({ method }) => method === 'tools/list')).toHaveLength(1)
  answerAll()
  await expect.poll(offered).toEqual(['read'])
})
