import { createServer as createHttpServer } from 'node:http'
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { httpRequest } from './http-request'

let server: Server
const sockets = new Set<Socket>()
afterEach(() => {
  vi.useRealTimers()
  for (const socket of sockets) socket.destroy()
  server.close()
})

async function open(opened: Server): Promise<number> {
  server = opened
  server.on('connection', (socket) => sockets.add(socket))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return (server.address() as AddressInfo).port
}

test('a plain server that refuses https, or waits in silence, is told from a slow one', async () => {
  const refusing = await open(createHttpServer())
  await expect(httpRequest(`https://127.0.0.1:${refusing}`)).rejects.toThrow('http://')
  server.close()

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const greeted = new Promise<void>((resolve) => {
    const silent = createServer((socket) => socket.on('data', () => resolve()))
    void open(silent).then((port) => {
      asked = httpRequest(`https://127.0.0.1:${port}`).catch(String)
    })
  })
  let asked: Promise<unknown> = Promise.resolve()
  await greeted
  vi.advanceTimersByTime(8000)
  expect(await asked).toContain('does not speak https')
})
