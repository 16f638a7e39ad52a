/*
 * Runs the registration against a real local server that holds every response back until the test
 * answers it, so the order of requests can be seen. The list of requests, the held responses and
 * the port are shared, and are set anew before each test.
 */
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BrowserRegistration } from './registration'

const heard: unknown[] = []
const waiting: ServerResponse[] = []
const server = createServer((request, response) => {
  void json(request).then((body) => {
    heard.push([request.method, request.url, request.headers.authorization, body])
    waiting.push(response)
  })
})
let port: number | null = null
beforeEach(async () => {
  // Emptied in place, since the server's handler keeps hold of these same arrays.
  heard.length = waiting.length = 0
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
})
afterEach(() => {
  server.closeAllConnections()
  server.close()
})

/**
 * The port is read at each push, so a test can take the server away by setting it to null.
 */
const registration = new BrowserRegistration({
  serverPort: () => port,
  authHeader: () => ({ Authorization: 'Bearer key' }),
})
const answer = async (status: number) => {
  // Three pushes are queued, yet one response waits at a time: the next is sent only once this one
  // is answered.
  await expect.poll(() => waiting).toHaveLength(1)
  waiting.pop()?.writeHead(status).end()
}

test('the last word holds, however slow the first', async () => {
  const bridge = { url: 'http://127.0.0.1:1', token: 'k' }
  const told = [registration.push(bridge), registration.push(null), registration.push(bridge)]
  await answer(200)
  await answer(404)
  await answer(204)
  expect(await Promise.all(told)).toEqual([true, false, true])
  const put = ['PUT', '/api/v1/runtime-credential/browser', 'Bearer key']
  expect(heard).toEqual([
    [...put, bridge],
    [...put, { url: '', token: '' }],
    [...put, bridge],
  ])
})

test('no server, and one that hangs up, are a no', async () => {
  const hungUp = registration.push(null)
  await expect.poll(() => waiting).toHaveLength(1)
  waiting[0]?.destroy()
  expect(await hungUp).toBe(false)
  port = null
  expect(await registration.push(null)).toBe(false)
  // The push without a port sent no request, so only the one that was hung up on was heard.
  expect(heard).toHaveLength(1)
})
