/*
 * Starts the local server in this process, on a temporary folder with one long conversation, and
 * measures it over HTTP. The first measurement sets the newest page of messages against a bare
 * request plus a read of the whole file; the second takes the processor time while an answer
 * streams. The conversation is written before the server is created, and the folder is removed at
 * the end, even after a failure.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serve } from '../../node/http/serve'
import { createAgent } from '../../local-server/choose-agent'
import { createLocalServer } from '../../local-server/server'
import type { Measured } from './tools/page'

/**
 * Goes into all three keys of the launch and into the header of each request, so both sides have
 * to use the same one.
 */
const KEY = 'a'.repeat(64)
const MESSAGES = 2000
const READS = 50

/** Two thousand messages, as long as people and agents write them. */
async function writeConversation(root: string): Promise<string> {
  // The folder, the id in the record and the path asked for below all have to say "long".
  const folder = join(root, 'server/conversations/long')
  await mkdir(folder, { recursive: true })
  const record = { id: 'long', title: 'Long', updatedAt: new Date().toISOString(), folders: [] }
  await writeFile(join(folder, 'record.json'), JSON.stringify(record))
  // Even places are questions, odd ones answers: question 12 has 12 * 10 = 120 characters, answer
  // 13 has 10 * 200 = 2000. An answer is stored twice, as content and as an event, which adds to
  // what has to be read.
  const lines = Array.from({ length: MESSAGES }, (_, index) => {
    const message = { id: `m${index}`, created_at: record.updatedAt }
    if (index % 2 === 0)
      return { ...message, role: 'user', content: `Question ${index} `.repeat(10) }
    const content = `Answer ${index} `.repeat(200)
    const events = [{ type: 'response.output_text.delta', delta: content }]
    return { ...message, role: 'assistant', content, events }
  }).map((message) => JSON.stringify(message))
  const path = join(folder, 'messages.jsonl')
  await writeFile(path, `${lines.join('\n')}\n`)
  return path
}

async function quickest(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < READS; round += 1) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  // Other work on the machine can only make a round slower, so the smallest time comes closest to
  // the cost itself.
  return Math.min(...times)
}

export async function run(): Promise<readonly Measured[]> {
  const root = await mkdtemp(join(tmpdir(), 'brisel-bench-'))
  const file = await writeConversation(root)
  const keys = { appSecret: KEY, authToken: KEY, windowProof: KEY }
  // Both root and home lie in the temporary folder.
  const launch = { ...keys, root, home: root, owner: 'bench', release: '1' }
  const http = serve((await createLocalServer(launch, createAgent({}))).answer)
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  const { port } = http.address() as AddressInfo
  const ask = async (path: string, body?: object) => {
    const response = await fetch(`http://127.0.0.1:${port}/api/v1${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { Authorization: `Bearer ${KEY}` },
      ...(body ? { body: JSON.stringify(body) } : {}),
    })
    // Its pieces are counted, not looked at: this process pays for the reader, too.
    let bytes = 0
    // Reading to the end keeps the clock running until the whole answer has arrived. An answer
    // without a body counts as 0 bytes.
    for await (const piece of response.body ?? []) bytes += piece.length
    return bytes
  }
  try {
    const page = await quickest(() => ask('/conversations/long/items?limit=50'))
    // A ratio above 1 would mean that 50 messages take longer than reading the file with all
    // 2,000.
    const floor = await quickest(async () => {
      await ask('/health')
      await readFile(file, 'utf8')
    })
    const startedAt = performance.now()
    const before = process.cpuUsage()
    await ask('/responses', { input: '/scenario flood' })
    const { user, system } = process.cpuUsage(before)
    // cpuUsage counts in microseconds, the clock in milliseconds: 400,000 of processor time within
    // 2,000 ms give 0.2 of a core.
    const busy = (user + system) / 1000 / (performance.now() - startedAt)
    return [
      { name: 'a core that streams 10,000 events, with its reader', ratio: busy, atMost: 0.25 },
      {
        name: 'the newest page of 2,000 messages, to a request and a read of their file',
        ratio: page / floor,
        atMost: 1,
      },
    ]
  } finally {
    // Connections that fetch keeps open for reuse would otherwise hold up the closing.
    http.closeAllConnections()
    http.close()
    await rm(root, { recursive: true, force: true })
  }
}
